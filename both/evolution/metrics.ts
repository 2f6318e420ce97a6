/** The metric that every client has. */
export const bodyWeightId = 'nfdskjnfds83'

/** Of one client. A check has room for a value of each. */
export const mostMetrics = 200
