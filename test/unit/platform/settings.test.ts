import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import pg from 'pg'
import { expect, it, vi } from 'vitest'
import { blame, readSettings } from '@/server/platform/settings'

it.each([
  [{ MAIL_FROM: 'hola' }, 'MAIL_FROM: se espera un remitente, como Korvana <hola@korvana.example>'],
  [{ ROOT_URL: 'https://korvana.example/app' }, 'ROOT_URL: se espera una dirección sin ruta'],
  [{ ROOT_URL: 'https://korvana.example:84433' }, 'ROOT_URL: se espera una dirección sin ruta y, si lleva puerto'],
  [{ MAIL_URL: 'smtps://ana:cla#ve@mail.example:465' }, 'MAIL_URL: se espera una dirección como smtps://usuario'],
  // If they were cut off at the sign, these addresses would be valid: the server would be "ana", and its port 12.
  [{ MAIL_URL: 'smtps://ana:12#3@mail.example:465' }, '# se escribe %23'],
  [{ DATABASE_URL: 'postgres://ana:12/3@localhost/korvana' }, 'DATABASE_URL: se espera una dirección como postgres:'],
  [{ DATABASE_URL: 'postgres://ana:12?3@localhost/korvana' }, '? %3F'],
  [{ DATABSE_URL: 'postgres://db/k' }, 'DATABSE_URL: no es un ajuste de Korvana. ¿Querías decir DATABASE_URL?'],
  [{ MAIL_FORM: 'hola@korvana.example' }, '¿Querías decir MAIL_FROM?'],
  [{ data_dir: '/var/lib/korvana' }, '¿Querías decir DATA_DIR?'],
  [{ STRIPE_KEY: 'sk_live_1' }, 'STRIPE_KEY: se espera la clave publicable'],
  [{ PRIVACY_URL: 'privacidad' }, 'PRIVACY_URL: se espera una dirección http o https, o una ruta'],
  [{ PUSH_KEY: 'clave' }, 'PUSH_APP_ID: los avisos en el móvil necesitan PUSH_APP_ID, PUSH_KEY'],
  [{ STRIPE_SECRET_KEY: 'sk_live_1' }, 'STRIPE_KEY, STRIPE_WEBHOOK_SECRET: los pagos con tarjeta necesitan'],
])('The operator is told what is wrong with the setting %o', (environment, told) => {
  expect(() => readSettings(environment)).toThrow(told)
})

it.each([
  { MAIL_FROM: 'hola@korvana.example', ROOT_URL: 'https://korvana.example/' },
  { MAIL_FROM: 'Korvana <hola@korvana.example>', ROOT_URL: 'http://localhost:3000' },
  { MAIL_URL: 'smtp://ana%40mail.example:%23%2F@mail.example:587?requireTLS=true' },
  { DATABASE_URL: 'postgres://korvana@localhost/korvana?host=%2Fvar%2Frun%2Fpostgresql' },
  { SECRET_KEY: 'AB'.repeat(32) },
  // Settings of other programs.
  { HOSTS: 'a', NODE_VERSION: '20', PHP_VERSION: '8', LOGNAME: 'korvana', TIMEZONE: 'UTC', TIME_ZONE: 'Europe/Madrid' },
])('The settings %o are accepted', (environment) => {
  expect(readSettings(environment).ROOT_URL).not.toMatch(/\/$/)
})

vi.mock('node:fs', () => ({ statfsSync: (folder: string) => ({ bavail: folder === 'full' ? 10 : 1e6, bsize: 4096 }) }))

it('If something does not open on a full disk, the operator is told that the disk is full', () => {
  const open = (folder: string) => () => blame('DATA_DIR', folder)(new Error('failed to initialize'))
  expect(open('full')).toThrow('DATA_DIR: el disco está lleno')
  expect(open('data')).toThrow('DATA_DIR: failed to initialize')
})

it('Errors of the system and of PostgreSQL are explained to the operator', async () => {
  const taken = createServer().listen(0, '127.0.0.1')
  await once(taken, 'listening')
  const second = createServer().listen((taken.address() as AddressInfo).port, '127.0.0.1')
  const [refusal] = await once(second, 'error') as [NodeJS.ErrnoException]
  taken.close()
  expect(() => blame('HOST, PORT')(refusal)).toThrow(/^HOST, PORT: otro programa ya usa ese puerto.*127\.0\.0\.1:\d+\)$/)
  const wrongPassword = Object.assign(new Error('password authentication failed'), { code: '28P01' })
  expect(() => blame('DATABASE_URL')(wrongPassword)).toThrow('DATABASE_URL: PostgreSQL no acepta ese usuario')
})

it('The operator is told if PostgreSQL asks for a password that is missing in the address', async () => {
  const ask = (step: number, text: string) => {
    const [kind, size] = [Buffer.from('R'), Buffer.alloc(8)]
    size.writeInt32BE(8 + text.length)
    size.writeInt32BE(step, 4)
    return Buffer.concat([kind, size, Buffer.from(text)])
  }
  const strict = createServer((socket) => {
    socket.once('data', () => {
      socket.write(ask(10, 'SCRAM-SHA-256\0\0'))
      socket.once('data', () => socket.end(ask(11, 'r=1,s=1,i=4096')))
    })
  }).listen(0, '127.0.0.1')
  await once(strict, 'listening')
  const { port } = strict.address() as AddressInfo
  const client = new pg.Client({ connectionString: `postgres://korvana@127.0.0.1:${port}/korvana` })
  const told = 'DATABASE_URL: PostgreSQL pide una contraseña'
  await expect(client.connect().catch(blame('DATABASE_URL'))).rejects.toThrow(told)
  strict.close()
})

it.each([{ code: 'ENOSPC' }, { code: '53100' }, { errno: 51 }])('The error %o is reported as a full disk', (error) => {
  expect(() => blame('DATA_DIR')(error as never)).toThrow('DATA_DIR: el disco está lleno. Libera espacio')
})
