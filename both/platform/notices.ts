/** The routes of the page that a notice can open. A test compares them with the page's own list. */
export const noticeRoutes = [
  'Chat', 'clientMore', 'dashboardClient', 'viewAddons', 'viewDocuments', 'viewPlans',
] as const

export type NoticeRoute = (typeof noticeRoutes)[number]
