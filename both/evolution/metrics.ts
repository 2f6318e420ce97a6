/** The metric that every client has. */
export const bodyWeightId = 'nfdskjnfds83'
