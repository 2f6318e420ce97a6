/** How many payments or transfers are read at once: the most that the payment service gives. */
export const partOfList = 100
