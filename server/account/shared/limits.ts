import { limit } from '@/server/platform/limits/limits'

/**
 * Mails to people who may never have heard of Korvana, by IP address: a stranger has as many teams as he likes. All who
 * sign up at a gym get one, and leave room for its invitations and forgotten passwords.
 */
export const lettersToStrangers = limit('letters to strangers', {
  most: 800, per: 'day', reason: 'Se han enviado muchos correos desde tu conexión.',
})

/**
 * Answers that tell whether an e-mail address has an account, by IP address. A gym of 300 that signs up on one Wi-Fi,
 * slips included, stays below. Those that say no count too: they are what a list of leaked addresses is sifted by.
 */
export const emailQuestions = limit('questions about e-mail addresses', {
  most: 1500, per: 'hour', reason: 'Se han hecho demasiadas consultas desde tu conexión.',
})
