import { settings } from '@/client/platform/settings'
import { operator } from './operator'

export type Cookie = [name: string, purpose: string, lasts: string, provider: string]

const own = new URL(operator.website).hostname

/** Purposes that several cookies share. */
const statistics = 'Registra un identificador único para elaborar estadísticas de cómo se usa el sitio.'
const analytics = 'Envía a Google Analytics datos del dispositivo y del comportamiento del visitante, '
  + 'y lo sigue a través de dispositivos y canales de marketing.'
const segments = 'Recoge estadísticas de las visitas (número, tiempo medio y páginas cargadas) para segmentar a los '
  + 'usuarios por factores demográficos y geográficos, de modo que las agencias de medios y de marketing puedan '
  + 'dirigirles publicidad personalizada.'
const facebook = 'Facebook la usa para sus productos publicitarios, como las pujas en tiempo real de otros anunciantes.'
const player = 'Guarda las preferencias del usuario en el reproductor de los vídeos de YouTube insertados.'
const campaigns = 'Recoge las preferencias del usuario y su interacción con el contenido de las campañas, para la '
  + 'plataforma CRM con la que los titulares de sitios web promocionan eventos o productos.'
const advertisements = 'La red publicitaria de Google registra y comunica con ella lo que hace el usuario tras ver o '
  + 'pulsar un anuncio, para medir su eficacia y mostrar anuncios dirigidos.'

export const requiredCookies: Cookie[] = [
  ['cookie_notice_accepted', 'Recuerda si se aceptó el aviso de cookies, para no volver a mostrarlo.', '3 meses', own],
  ['login', 'Mantiene la sesión iniciada, junto con la siguiente. Se borra al cerrar la sesión.', '400 días', own],
  ['login-half', 'Mantiene la sesión iniciada, junto con la anterior. Se borra al cerrar la sesión.', '400 días', own],
  ['files-…', 'Da acceso a las fotos y los documentos mientras la sesión está iniciada.', '30 días', own],
  ['intercom.played-notifications', 'Recuerda qué avisos de soporte se han mostrado ya al usuario.', 'Session', own],
  [`intercom-id-${settings.INTERCOM}`, 'No clasificado', '270 días', own],
  [`intercom-session-${settings.INTERCOM}`, 'No clasificado', '6 días', own],
  [`intercom-state-${settings.INTERCOM}`, 'No clasificado', 'Persistent', own],
]

export const analyticsCookies: Cookie[] = [
  ['_ga', statistics, '2 años', own],
  ['_gat', statistics, '1 día', own],
  ['_gid', statistics, '1 día', own],
  ['collect', analytics, 'Session', 'google-analytics.com'],
  ['p.gif', 'Anota las fuentes del sitio para análisis internos, sin datos del visitante.', 'Session', 'typekit.net'],
]

export const advertisingCookies: Cookie[] = [
  ['__hssc', segments, '1 día', own],
  ['__hssrc', segments, 'Session', own],
  ['__hstc', segments, '1 año', own],
  ['__ptq.gif', 'No clasificada', 'Session', 'hubspot.com'],
  ['_fbp', facebook, '3 meses', own],
  ['embed/v3/counters.gif', campaigns, 'Session', 'forms.hsforms.com'],
  ['fr', facebook, '3 meses', 'facebook.com'],
  ['GPS', 'Registra en los móviles un identificador único que permite el seguimiento por GPS.', '1 día', 'youtube.com'],
  ['hubspotutk', 'No clasificada', '1 año', own],
  ['IDE', advertisements, '1 año', 'doubleclick.net'],
  ['r/collect', analytics, 'Session', 'doubleclick.net'],
  ['test_cookie', 'Comprueba si el navegador del usuario admite cookies.', '1 día', 'doubleclick.net'],
  ['VISITOR_INFO1_LIVE', 'Estima el ancho de banda en las páginas con vídeos de YouTube.', '179 días', 'youtube.com'],
  ['YSC', 'Registra un identificador único para contar qué vídeos de YouTube se han visto.', 'Session', 'youtube.com'],
  ['yt-remote-cast-installed', player, 'Session', 'youtube.com'],
  ['yt-remote-connected-devices', player, 'Persistent', 'youtube.com'],
  ['yt-remote-device-id', player, 'Persistent', 'youtube.com'],
  ['yt-remote-fast-check-period', player, 'Persistent', 'youtube.com'],
  ['yt-remote-session-app', player, 'Persistent', 'youtube.com'],
  ['yt-remote-session-name', player, 'Persistent', 'youtube.com'],
]
