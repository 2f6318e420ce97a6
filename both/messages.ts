/** The longest message that the server takes, in bytes: for a method that says so, else, and of a visitor. */
export const longestMessage = 8 * 1024 * 1024
export const longestUsual = 256 * 1024
export const longestOfVisitor = 64 * 1024

export const tooLong = 'Los datos enviados son demasiado grandes.'

export const outcomeUnknown =
  'Se ha perdido la conexión y no sabemos si la operación se completó. Compruébalo antes de repetirla.'
