import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { openSecretKey } from '@/server/platform/secretKey'

const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-key-'))
afterAll(() => rmSync(DATA_DIR, { recursive: true }))

const open = (SECRET_KEY = '', folder = '') =>
  openSecretKey({ SECRET_KEY, DATA_DIR: join(DATA_DIR, folder) }, async () => true)

it('Processes that start together create a single key, which only their user can read', async () => {
  const keys = await Promise.all(Array.from({ length: 10 }, () => open()))
  expect(new Set(keys.map((key) => key.sign('test', 'text'))).size).toBe(1)
  expect(statSync(join(DATA_DIR, 'secret.key')).mode & 0o777).toBe(0o600)
})

it('A lost key is not replaced while there is data', async () => {
  const settings = { SECRET_KEY: '', DATA_DIR: join(DATA_DIR, 'restored') }
  await expect(openSecretKey(settings, async () => false)).rejects.toThrow('recupérala de una copia de seguridad')
  expect(existsSync(settings.DATA_DIR)).toBe(false)
})

it('An encrypted text can be decrypted only if it is unchanged, and with the same key', async () => {
  const key = await open()
  const encrypted = key.encrypt('contraseña 🔑')
  expect((await open()).decrypt(encrypted)).toBe('contraseña 🔑')
  const anotherKey = 'ab'.repeat(32)
  await expect(open(anotherKey)).rejects.toThrow('hay otra clave')
  const other = await open(anotherKey, 'other')
  expect(() => other.decrypt(encrypted)).toThrow('unable to authenticate')
  const changed = Buffer.from(encrypted, 'base64url')
  changed[changed.length - 1]! ^= 1
  expect(() => key.decrypt(changed.toString('base64url'))).toThrow('unable to authenticate')
})

it('A signature is valid only for its text and its purpose', async () => {
  const key = await open()
  const signature = key.sign('files', 'text')
  expect(key.isSigned('files', 'text', signature)).toBe(true)
  expect(key.isSigned('files', 'other', signature)).toBe(false)
  expect(key.isSigned('mail', 'text', signature)).toBe(false)
})
