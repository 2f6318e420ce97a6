/** Payments or transfers on one page of a list: the most that the payment service returns at once. */
export const entriesOnPage = 100
