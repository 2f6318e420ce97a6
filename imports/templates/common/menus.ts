import type { Role } from '@/collections/people'
import type { RouteName } from '@/imports/startup/client/routes'

/** An entry of a bar or menu. */
export interface Entry {
  text: string
  /** Added to the text where a wide window has room for it. */
  more?: string
  icon?: string
  title?: string
  route: RouteName
  /** A pattern for the names of routes on which the entry is marked. The default is its own route. */
  marked?: string
  /** A pattern for the names of other routes in the same section, on which the entry is marked less strongly. */
  section?: string
  /** The only role that sees the entry. */
  only?: Role
}

/** An entry that shows a pane of the screen instead of opening another screen. */
export interface Tab {
  text: string
  icon: string
  pane: string
  only?: Role
}

/** Library screens that share a line of tabs. */
export const libraryGroups = {
  activities: [
    { text: 'Ejercicios', route: 'libraryExercises' },
    { text: 'Workouts', route: 'libraryWorkouts' },
    { text: 'Sesiones en video', route: 'libraryVideoSessions' },
  ],
  nutrition: [
    { text: 'Planes nutricionales', route: 'libraryNutrition' },
    { text: 'Recetas', route: 'libraryRecipes' },
    { text: 'Alimentos', route: 'libraryFood' },
  ],
} satisfies Record<string, Entry[]>

const anyOf = (entries: Entry[]) => entries.map(({ route }) => route).join('|')
const activities = anyOf(libraryGroups.activities)
const nutrition = anyOf(libraryGroups.nutrition)

export const trainerSections: Entry[] = [
  { text: 'Clientes', route: 'clients', section: '^client' },
  {
    text: 'Librería',
    route: 'libraryExercises',
    marked: `${activities}|${nutrition}|libraryDocuments|libraryInitialForm`,
    section: '^library',
  },
  { text: 'Sesiones', more: ' presenciales y online', route: 'liveSessions', only: 'collaborator' },
  { text: 'Equipo', route: 'team', only: 'professional' },
  { text: 'Pagos y planes', route: 'paymentsHome', section: '^payments', only: 'professional' },
]

export const trainerAccount: Entry[] = [
  { text: 'Mi página web', icon: 'fa-globe', route: 'landingCustom', only: 'professional' },
  { text: 'Ajustes de cuenta', icon: 'fa-gear', route: 'editProfileProfessional' },
]

export const library: Entry[] = [
  { text: 'Actividad física', icon: 'fa-dumbbell', route: 'libraryExercises', marked: activities },
  { text: 'Nutrición', icon: 'fa-utensils', route: 'libraryNutrition', marked: nutrition },
  { text: 'Documentos', icon: 'fa-file-import', route: 'libraryDocuments' },
  { text: 'Formularios', icon: 'fa-list-check', route: 'libraryInitialForm' },
  { text: 'Programas', icon: 'fa-calendar-days', route: 'libraryPrograms' },
]

/** The screens of one client. Their routes contain the client's id. */
export const clientFile: Entry[] = [
  { text: 'Planificación', icon: 'fa-calendar-days', route: 'clientPlanification' },
  { text: 'Información', icon: 'fa-address-card', route: 'clientInformation' },
  { text: 'Nutrición', icon: 'fa-utensils', route: 'clientNutrition' },
  { text: 'Documentos', icon: 'fa-file-lines', route: 'clientDocuments' },
  { text: 'Evolución', icon: 'fa-chart-line', route: 'clientEvolution' },
]

/** The section menus at the top of a trainer's screens on phones, and the screens to which their back arrows lead. */
export const phoneMenus = {
  client: {
    back: 'clients',
    entries: [
      { text: 'Información', title: 'Informacion', icon: 'fa-address-card', route: 'clientInformation' },
      { text: 'Calendario', title: 'Planificacion', icon: 'fa-calendar-days', route: 'clientPlanification' },
      { text: 'Nutrición', title: 'Nutricion', icon: 'fa-utensils', route: 'clientNutrition' },
      { text: 'Evolución', title: 'Evolucion', icon: 'fa-chart-line', route: 'clientEvolution' },
      { text: 'Documentos', title: 'Documentos', icon: 'fa-file-lines', route: 'clientDocuments' },
    ],
  },
  library: {
    back: 'dashboardProfessional',
    heading: 'Librería',
    entries: [
      {
        text: 'Actividades',
        title: 'Actividad fisica',
        icon: 'fa-dumbbell',
        route: 'libraryExercises',
        marked: activities,
      },
      { text: 'Nutrición', title: 'Nutricion', icon: 'fa-utensils', route: 'libraryNutrition', marked: nutrition },
      { text: 'Documentos', title: 'Documentos', icon: 'fa-file-import', route: 'libraryDocuments' },
      { text: 'Formularios', title: 'Formularios', icon: 'fa-list-check', route: 'libraryInitialForm' },
      { text: 'Programas', title: 'Programas', icon: 'fa-calendar-days', route: 'libraryPrograms' },
    ],
  },
  payments: {
    back: 'dashboardProfessional',
    heading: 'Pagos',
    entries: [
      { text: 'Resumen', icon: 'fa-chart-pie', route: 'paymentsHome' },
      { text: 'Planes de suscripción', icon: 'fa-repeat', route: 'paymentsPlans' },
      { text: 'Productos de pago puntual', icon: 'fa-bag-shopping', route: 'paymentsAddons' },
      { text: 'Cupones', icon: 'fa-ticket', route: 'paymentsCoupons' },
      { text: 'Ventas', icon: 'fa-cart-shopping', route: 'paymentsSales' },
      { text: 'Facturas', icon: 'fa-receipt', route: 'paymentsInvoices' },
      { text: 'Transferencias', icon: 'fa-building-columns', route: 'paymentsPayouts' },
    ],
  },
  personalArea: {
    back: 'dashboardProfessional',
    heading: 'Mi perfil',
    tabs: [
      { text: 'Mi perfil', icon: 'fa-user', pane: 'myProfile' },
      { text: 'Mi cuenta', icon: 'fa-lock', pane: 'myAccount' },
      { text: 'Mis plataformas', icon: 'fa-link', pane: 'myPlatforms', only: 'professional' },
      { text: 'Configuración y ajustes', icon: 'fa-gear', pane: 'settings' },
    ],
    entries: [{ text: 'Más opciones', icon: 'fa-ellipsis', route: 'professionalMore' }],
  },
  team: {
    back: 'dashboardProfessional',
    heading: 'Equipo',
    tabs: [
      { text: 'Activos', icon: 'fa-users', pane: 'home' },
      { text: 'Invitados', icon: 'fa-envelope', pane: 'guests' },
    ],
  },
} satisfies Record<string, PhoneMenu>

export interface PhoneMenu {
  back: RouteName
  /** The section's name in the bar. A client's file has the name of its screen instead. */
  heading?: string
  entries?: Entry[]
  tabs?: Tab[]
}
export type PhoneMenuName = keyof typeof phoneMenus

export const trainerTabs: Entry[] = [
  { text: 'Inicio', icon: 'fa-house', route: 'dashboardProfessional' },
  { text: 'Agenda', icon: 'fa-calendar-days', route: 'scheduleProfessional' },
  { text: 'Clientes', icon: 'fa-users', route: 'clients' },
  { text: 'Librería', icon: 'fa-user-tie', route: 'libraryExercises', only: 'professional' },
  {
    text: 'Pagos',
    icon: 'fa-wallet',
    route: 'paymentsHome',
    // Not marked on the invoices and the transfers.
    marked: 'paymentsHome|paymentsPlans|paymentsAddons|paymentsCoupons|paymentsSales',
    only: 'professional',
  },
]

/** A client's tab. It can have a mark for news, and one of the tabs is chosen by the trainer. */
interface ClientTab extends Entry {
  news?: 'chat' | 'task'
  footer?: 'sessions' | 'nutrition'
}

export const clientTabs: ClientTab[] = [
  { text: 'Chat', icon: 'fa-comments', route: 'Chat', news: 'chat' },
  { text: 'Sesiones', icon: 'fa-file-video', route: 'videoSessionsForClient', footer: 'sessions' },
  { text: 'Nutrición', icon: 'fa-utensils', route: 'nutrition', footer: 'nutrition' },
  { text: 'Agenda', icon: 'fa-calendar-days', route: 'dashboardClient', news: 'task' },
  { text: 'Métricas', icon: 'fa-chart-line', route: 'metrics' },
  { text: 'Más', icon: 'fa-ellipsis', route: 'clientMore' },
]
