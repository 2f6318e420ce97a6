import { expect, it } from 'vitest'
import { blame, readSettings } from '@/server/platform/settings'

it.each([
  [{ MAIL_FROM: 'hola' }, 'MAIL_FROM: se espera un remitente, como Korvana <hola@korvana.example>'],
  [{ ROOT_URL: 'https://korvana.example/app' }, 'ROOT_URL: se espera una dirección sin ruta'],
  [{ DATABSE_URL: 'postgres://db/k' }, 'DATABSE_URL: no es un ajuste de Korvana. ¿Querías decir DATABASE_URL?'],
  [{ MAIL_FORM: 'hola@korvana.example' }, '¿Querías decir MAIL_FROM?'],
  [{ data_dir: '/var/lib/korvana' }, '¿Querías decir DATA_DIR?'],
])('%o is told', (environment, told) => {
  expect(() => readSettings(environment)).toThrow(told)
})

it.each([
  { MAIL_FROM: 'hola@korvana.example', ROOT_URL: 'https://korvana.example/' },
  { MAIL_FROM: 'Korvana <hola@korvana.example>', ROOT_URL: 'http://localhost:3000' },
  // What other programs are told.
  { HOSTS: 'a', NODE_VERSION: '20', PHP_VERSION: '8', LOGNAME: 'korvana', TIMEZONE: 'UTC', TIME_ZONE: 'Europe/Madrid' },
])('%o is fine', (environment) => {
  expect(readSettings(environment).ROOT_URL).not.toMatch(/\/$/)
})

it.each([{ code: 'ENOSPC' }, { code: '53100' }, { errno: 51 }])('A full disk is called so (%o)', (error) => {
  expect(() => blame('DATA_DIR')(error as never)).toThrow('DATA_DIR: el disco está lleno. Libera espacio')
})
