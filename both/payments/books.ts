/** Payments or transfers in one request: the most that the payment service returns. */
export const partOfList = 100
