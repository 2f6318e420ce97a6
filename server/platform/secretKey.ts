import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes, timingSafeEqual } from 'node:crypto'
import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Settings, SettingsError } from './settings'

const cipher = 'aes-256-gcm'
const ivLength = 12
const tagLength = 16

/** Signs data that leave the server and come back, and encrypts secrets of its users. */
export class SecretKey {
  constructor(private readonly master: Buffer) {}

  /** A signature is valid only for its purpose. */
  sign(purpose: string, text: string): string {
    return createHmac('sha256', this.derive(`sign ${purpose}`)).update(text).digest('base64url')
  }

  isSigned(purpose: string, text: string, signature: string): boolean {
    const expected = Buffer.from(this.sign(purpose, text))
    const given = Buffer.from(signature)
    return expected.length === given.length && timingSafeEqual(expected, given)
  }

  encrypt(text: string): string {
    const iv = randomBytes(ivLength)
    const encryption = createCipheriv(cipher, this.derive('encrypt'), iv, { authTagLength: tagLength })
    const encrypted = Buffer.concat([encryption.update(text, 'utf8'), encryption.final()])
    return Buffer.concat([iv, encryption.getAuthTag(), encrypted]).toString('base64url')
  }

  /** Throws if the text was changed, or encrypted with another key. */
  decrypt(encrypted: string): string {
    const bytes = Buffer.from(encrypted, 'base64url')
    const textStart = ivLength + tagLength
    const iv = bytes.subarray(0, ivLength)
    const decryption = createDecipheriv(cipher, this.derive('encrypt'), iv, { authTagLength: tagLength })
    decryption.setAuthTag(bytes.subarray(ivLength, textStart))
    return Buffer.concat([decryption.update(bytes.subarray(textStart)), decryption.final()]).toString('utf8')
  }

  private derive(use: string): Buffer {
    return Buffer.from(hkdfSync('sha256', this.master, '', use, 32))
  }
}

/** Returns the key from the settings, or from the data folder, where it is created at the first start (`isFirst`). */
export async function openSecretKey(
  settings: Pick<Settings, 'SECRET_KEY' | 'DATA_DIR'>, isFirst: () => Promise<boolean>,
): Promise<SecretKey> {
  const { SECRET_KEY: given, DATA_DIR: folder } = settings
  const path = join(folder, 'secret.key')
  const kept = await read(path)
  if (given && kept && kept.trim() !== given) {
    throw new SettingsError(`SECRET_KEY: en ${path} hay otra clave. Si acabas de añadir este ajuste, quítalo: `
      + 'los enlaces enviados y las claves que los entrenadores han guardado dejarían de valer. '
      + 'Si Korvana ya funcionaba con él, borra ese archivo.')
  }
  const hex = given || (kept ?? (await isFirst() ? await create(folder, path) : lost(path)))
  if (!/^[0-9a-f]{64}\s*$/.test(hex)) throw new SettingsError(`La clave guardada en ${path} está dañada`)
  return new SecretKey(Buffer.from(hex, 'hex'))
}

/** Throws. A new key would invalidate the links in sent mails, and the secrets that trainers have entered. */
function lost(path: string): never {
  throw new SettingsError(`Falta ${path}, la clave de los datos guardados: recupérala de una copia de seguridad, `
    + 'o indica SECRET_KEY. Si se ha perdido, «openssl rand -hex 32» da una nueva: '
    + 'los enlaces enviados y las claves que los entrenadores han guardado dejarán de valer.')
}

/** Creates the key file atomically. If several processes do so, all use the key of the first one. */
async function create(folder: string, path: string): Promise<string> {
  await mkdir(folder, { recursive: true })
  const draft = `${path}.${randomBytes(6).toString('hex')}`
  try {
    await writeFile(draft, randomBytes(32).toString('hex'), { mode: 0o600, flush: true })
    await link(draft, path).catch(unless('EEXIST'))
    return await readFile(path, 'utf8')
  } finally {
    await rm(draft, { force: true })
  }
}

const read = (path: string) => readFile(path, 'utf8').catch(unless('ENOENT'))

function unless(expected: string) {
  return (error: NodeJS.ErrnoException): undefined => {
    if (error.code !== expected) throw error
  }
}
