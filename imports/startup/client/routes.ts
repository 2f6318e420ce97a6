import type { RouteParamsRawGeneric, RouteRecordInfo } from 'vue-router'
import {
  renderLayoutH as main,
  renderLayoutLibrary as library,
  renderLayoutProgram as program,
  renderPage as page,
} from './routes.helper.ts'

/**
 * All screens, by the names that links and push notices use. Each has a path, and what it renders. The group says who
 * may open it: everybody, signed-in people, trainers, or clients. The build reads this table, too
 * (`scripts/deviceFiles.ts`), and so does the server, to know which addresses exist and which files they need.
 */
export const routeTable = {
  exposed: {
    register: ['/acceso-usuarios-plataforma', page('registerKorvana')],
    loginKorvana: ['/login', page('loginKorvana')],
    AppRedirect: ['/app-store', page('AppRedirect')],
    loginClientsKorvana: ['/login-clientes', page('loginClientsKorvana')],
    forgotPwdKorvana: ['/recuperar-contraseña', page('forgotPwdKorvana')],
    invitationCollaborators: ['/invitacion-equipo/:id', page('invitationCollaborators')],
    landingTrainers: ['/:subdomain/landing', main('landingTrainers')],
    singupFormClients: ['/formulario-inicial', page('singupFormClients')],
    styleResources: ['/styleResources', main('styleResources')],
    checkout: ['/checkout-form/:subdomain/', page('singupFormClients')],
    checkoutPay: ['/checkout-pay/:subdomain/', page('Billing')],
    checkoutCompleted: ['/checkout-completed/:subdomain/', page('checkoutCompleted')],
    checkoutNoVacancies: ['/checkout-noVacancies/:subdomain/', page('checkoutNoVacancies')],
    termsConditions: ['/terminos-y-condiciones-cliente', main('termsConditions')],
    privacyPolicy: ['/privacy-policy', main('privacyPolicy')],
    cookiesPolicy: ['/politica-cookies', main('cookiesPolicy')],
    checkoutPayAddon: ['/checkout-pay-addon/:subdomain/', page('billingAddon')],
    notFound: ['/:address(.*)*', page('notFound')],
  },
  loggedIn: {
    'dashboardManager': ['/dashboard-manager', main('dashboardManager')],
    'Chat': ['/chat', main('Chat', 'chatModals')],
    'socialBoard': ['/grupos/:_id', main('socialBoard')],
    'dashboardProfessional': ['/home-profesional', main('dashboardProfessional', 'dashboardPtModals')],
    'nextTaskProfessional': ['/home-profesional/next-task', main('dashboardProfessional', 'dashboardPtModals')],
    'scheduleProfessional': ['/home-profesional/schedule', main('scheduleProfessional', 'dashboardPtModals')],
    'scheduleProfessional/week': ['/home-profesional/schedule/week', main('scheduleProfessional', 'dashboardPtModals')],
    'dashboardClient': ['/dashboard-cliente', main('dashboardClient', 'workoutViewForClientsModal')],
    'dashboardClientPast': ['/dashboard-cliente-pasado', main('dashboardClientPast', 'workoutViewForClientsModal')],
  },
  professionals: {
    clients: ['/clientes', main('clients', 'clientsModals')],
    landingCustom: ['/landing-personalizacion', main('landingCustom')],
    team: ['/equipo', main('team', 'collaboratorsModals')],
    liveSessions: ['/sesiones-directo', main('liveSessions', 'liveSessionsModals')],
    paymentsHome: ['/pagos', main('paymentsHome')],
    paymentsPlans: ['/planes', main('paymentsPlans', 'paymentsPlansModals')],
    paymentsAddons: ['/productos', main('paymentsAddons', 'paymentsAddonsModals')],
    paymentsCoupons: ['/cupones', main('paymentsCoupons', 'paymentsCouponsModals')],
    paymentsSales: ['/ventas', main('paymentsSales')],
    paymentsInvoices: ['/facturas', main('paymentsInvoices')],
    paymentsPayouts: ['/transferencias', main('paymentsPayouts')],
    clientPlanification: ['/clientes/:clientId/planificacion', program('clientPlanification', 'planificacionModals')],
    clientNutrition: ['/clientes/:clientId/nutricion', program('clientNutrition', 'nutritionModals')],
    clientNutritionNew: ['/clientes/:clientId/nutricion/nuevo', program('clientNutritionNew', 'nutritionModals')],
    clientDocuments: ['/clientes/:clientId/documentos', program('clientDocuments')],
    clientDocumentsGiveAccess: ['/clientes/:clientId/documentos/acceso', program('clientDocumentsGiveAccess')],
    clientEvolution: ['/clientes/:clientId/evolucion', program('clientEvolution', 'metricsModals')],
    clientInformation: ['/clientes/:clientId/informacion', program('clientInformation', 'clientInformationModals')],
    libraryExercises: ['/libreria/ejercicios', library('libraryExercises', 'exercisesModals')],
    editProfileProfessional: ['/editar-perfil-profesional', main('editProfileProfessional')],
    editProfileProfessionalOld: ['/editar-perfil-profesional-old', main('editProfileProfessionalOld')],
    completeProfileProfessionals: ['/completar-perfil-profesional', page('completeProfileProfessionals')],
    libraryDocumentsView: ['/libreria/documentos/:docId', library('libraryDocumentsView')],
    professionalMore: ['/opciones-profesional', main('professionalMore')],
    libraryDocuments: ['/libreria/documentos', library('libraryDocuments')],
    libraryInitialForm: ['/libreria/formulario-inicial', library('libraryInitialForm', 'formsModals')],
    libraryWorkouts: ['/libreria/workouts', library('libraryWorkouts', 'workoutModals')],
    libraryNutrition: ['/libreria/nutricion', library('libraryNutrition', 'nutritionModals')],
    libraryFood: ['/libreria/alimentos', library('libraryFood', 'foodModals')],
    libraryRecipes: ['/libreria/recetas', library('libraryRecipes', 'recipesModals')],
    libraryVideoSessions: ['/libreria/sesiones-en-video', library('libraryVideoSessions', 'videoSessionsModals')],
    libraryPrograms: ['/libreria/programas', library('libraryPrograms')],
    libraryProgramsView: ['/libreria/programas/:programId', main('libraryProgramsView', 'programModals')],
    libraryWorkoutsView: ['/libreria/workouts/:workoutId', main('libraryWorkoutsView', 'exercisesModals')],
  },
  clients: {
    workoutView: ['/entrenamiento', main('workoutView', 'workoutModalsForClient')],
    clientMore: ['/opciones-cliente', main('clientMore')],
    manageSubscriptionByClient: ['/gestionar-suscripción', main('manageSubscriptionByClient')],
    viewDocuments: ['/documentos', main('viewDocuments')],
    viewPlans: ['/planes-cliente', main('viewPlans')],
    viewAddons: ['/productos-cliente', main('viewAddons')],
    viewHistorySessionVouchers: ['/historico-bonos-cliente', main('viewHistorySessionVouchers')],
    viewPurchasedAddons: ['/productos-comprados-cliente', main('viewPurchasedAddons')],
    metrics: ['/metricas', main('metrics')],
    newStats: ['/agregar-estadisticas', main('newStats')],
    newPhotos: ['/agregar-fotos', main('newPhotos')],
    viewPhotos: ['/fotos-progreso', main('viewPhotos')],
    viewPhotoFull: ['/fotos-pantalla-completa', main('viewPhotoFull')],
    completeInitialForm: ['/completar-formulario-inicial', main('completeInitialForm')],
    completeOtherForm: ['/completar-formulario', main('completeOtherForm')],
    editProfile: ['/editar-perfil', main('editProfile')],
    cardioView: ['/cardio', main('cardioView')],
    nutrition: ['/nutricion', main('nutrition')],
    liveSessionViewClient: ['/sesiones-cliente', main('liveSessionViewClient')],
    recipeBook: ['/recetario', main('recipeBook')],
    recipeView: ['/receta/:recipeId', main('recipeView')],
    nutritionPlan: ['/nutricion/ver-plan', main('nutritionPlan', 'viewFoodOptions')],
    newCustomEventClient: ['/registrar-actividad-fisica', main('newCustomEventClient')],
    viewCustomEventClient: ['/ver-actividad-fisica/:calEventId', main('viewCustomEventClient')],
    videoSessionsForClient: ['/sesiones-video', main('videoSessionsForClient')],
    videoSessionsForClientView: ['/sesiones-video/:videoSessionId', main('videoSessionsForClientView')],
    bookSessions: ['/reserva-sesiones', main('bookSessions')],
  },
  /** Pages of the account forms, to which mails link. */
  accounts: {
    forgotPwd: ['/forgot-password', page('resetPwd')],
    resetPwd: ['/restablecer-contraseña/:token', page('resetPwd')],
    confirmEmail: ['/confirmar-email/:proof', page('confirmEmail')],
  },
} as const

export type RouteGroup = keyof typeof routeTable
export type RouteName = { [G in RouteGroup]: keyof (typeof routeTable)[G] }[RouteGroup] | '/'

/** Makes a link to an unknown name a compiler error. */
declare module 'vue-router' {
  interface TypesConfig {
    RouteNamedMap: { [Name in RouteName]: RouteRecordInfo<Name> }
  }
}

type Link<Name extends RouteName> = { [One in Name]: { name: One; params?: RouteParamsRawGeneric } }[Name]

/** Returns a link to a route, for links or names in variables: the compiler cannot follow plain objects there. */
export const linkTo = <Name extends RouteName>(name: Name, params?: RouteParamsRawGeneric): Link<Name> =>
  ({ name, params })

/** The paths as browsers encode them, because the router compares them in that form. */
export const paths: Record<string, string> = {
  '/': '/',
  ...Object.fromEntries(
    Object.values(routeTable).flatMap((routes) =>
      Object.entries(routes).map(([name, [path]]) => [name, encodeURI(path)])),
  ),
}

export const isRouteName = (name: string): name is RouteName => Object.hasOwn(paths, name)
