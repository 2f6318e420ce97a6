import { limit } from '@/server/platform/limits/limits'

/**
 * Mails to people who may never have heard of Korvana. Counted by IP address, since one stranger can have any number of
 * teams. All who sign up at a gym get such a mail, and there is still room for its invitations and forgotten passwords.
 */
export const lettersToStrangers = limit('letters to strangers', {
  most: 800, per: 'day', reason: 'Se han enviado muchos correos desde tu conexión.',
})

/**
 * Answers that tell whether an email address has an account, by IP address. A gym of 300 that signs up on one Wi-Fi
 * stays below, typing mistakes included. A "no" counts too: it helps somebody to check a list of leaked addresses.
 */
export const emailQuestions = limit('questions about e-mail addresses', {
  most: 1500, per: 'hour', reason: 'Se han hecho demasiadas consultas desde tu conexión.',
})
