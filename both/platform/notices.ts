/** The routes of the page that a tapped notice may open. A test holds them against the page's table. */
export const noticeRoutes = [
  'Chat', 'clientMore', 'dashboardClient', 'viewAddons', 'viewDocuments', 'viewPlans',
] as const

export type NoticeRoute = (typeof noticeRoutes)[number]
