import { hash, randomBytes } from 'node:crypto'

export const newToken = () => randomBytes(32).toString('base64url')
/** Tokens are long and random, so a plain hash is enough to store them. */
export const hashToken = (token: string) => hash('sha256', token, 'base64url')
