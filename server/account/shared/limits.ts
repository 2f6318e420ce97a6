import { limit } from '@/server/platform/limits'

/** Answers that tell whether an e-mail address has an account, by IP address. A class on one Wi-Fi stays below. */
export const emailQuestions = limit('questions about e-mail addresses', {
  most: 150, per: 'hour', reason: 'Se han hecho demasiadas consultas desde tu conexión.',
})
