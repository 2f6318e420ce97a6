/** How to turn cookies off in each browser. */

export const desktopBrowsers = [
  {
    name: 'Internet Explorer',
    links: ['https://support.microsoft.com/es-es/help/17442'],
    steps: [
      'Abra el menú «Herramientas» y elija «Opciones de Internet».',
      'Seleccione la pestaña «Privacidad».',
      'Mueva el control a una de sus seis posiciones: bloquear todas las cookies, alta, media alta, media (la '
      + 'predeterminada), baja o aceptar todas las cookies.',
    ],
  },
  {
    name: 'Mozilla Firefox',
    links: ['https://support.mozilla.org/es/kb/habilitar-y-deshabilitar-cookies-sitios-web-rastrear-preferencias'],
    steps: [
      'Abra el menú y elija «Ajustes».',
      'Seleccione «Privacidad y seguridad».',
      'En la protección contra el rastreo, elija «Personalizado».',
      'Marque «Cookies» e indique cuáles desea bloquear.',
    ],
  },
  {
    name: 'Google Chrome',
    links: ['https://support.google.com/chrome/answer/95647?hl=es'],
    steps: [
      'Abra el menú del navegador.',
      'Elija «Configuración».',
      'Seleccione «Privacidad y seguridad».',
      'Entre en el apartado de cookies.',
      'Indique cuáles desea permitir o bloquear.',
    ],
  },
  {
    name: 'Safari',
    links: [
      'https://support.apple.com/es-es/guide/safari/sfri11471/mac',
      'https://www.apple.com/legal/privacy/es/cookies/',
    ],
    steps: [
      'Abra el menú «Safari» y elija «Ajustes».',
      'Seleccione «Privacidad» o, según la versión, «Avanzado».',
      'Marque la opción de bloquear las cookies.',
    ],
  },
]

export const mobileBrowsers = {
  'iOS': 'https://support.apple.com/es-es/HT201265',
  'Windows Phone': 'https://support.microsoft.com/es-es/help/11696',
  'Chrome Mobile': 'https://support.google.com/chrome/answer/95647?hl=es&co=GENIE.Platform%3DAndroid',
  'Opera Mobile': 'https://help.opera.com/en/mobile/android/',
}
