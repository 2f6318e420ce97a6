import { existsSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import type * as files from 'node:fs/promises'
import { open, readFile, statfs, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { join } from 'node:path'
import { Upload } from 'tus-js-client'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { firstLanding } from '@/both/landing/record'
import type { FileCollectionName, ImageMeta } from '@/collections/files'
import type { Role } from '@/collections/people'
import { hashPassword } from '@/server/account/passwords'
import { removeFile } from '@/server/platform/files/folder'
import { takeGuestPhoto } from '@/server/platform/files/methods'
import { sweepUploads } from '@/server/platform/files/uploads'
import { type TestPage, testPage, testServer, unique } from '../support'
import { refused } from '../team'

vi.mock('node:fs/promises', { spy: true })

const names = ['owner', 'collaborator', 'client', 'otherClient', 'stranger', 'strangersClient', 'visitor'] as const
type Name = (typeof names)[number]
const ids = Object.fromEntries(names.map((name) => [name, unique(name)])) as Record<Name, string>

/** The page of each person, and below the cookie of his browser. */
const pages = {} as Record<Name, TestPage>
const cookies = {} as Record<Name, string>
let server: Awaited<ReturnType<typeof testServer>>

const password = 'contraseña'
const createdAt = '2026-01-01T00:00:00.000Z'
const png = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const wav = Buffer.from('RIFF\0\0\0\0WAVEfmt 0123456789', 'latin1')
const markup = Buffer.from('<script>alert(1)</script>')
const diet = { visibleAllClients: true, name: 'Dieta', description: '' }

async function signUp(name: Name, role: Role, subscriptionData: object): Promise<void> {
  const { db } = server.services
  const email = `${ids[name].toLowerCase()}@example.com`
  const known = { email, emailKey: email, password: await hashPassword(password) }
  const account = await db.accounts.insert({ ...known, roles: [role], logins: [], createdAt })
  const personal = { userId: account._id, personalData: { email }, evolution: {} }
  const record = { _id: ids[name], ...personal, subscriptionData, createdAt }
  await db[role === 'client' ? 'clients' : 'professionals'].insert(record as never)
  await pages[name].signIn(email, password)
  cookies[name] = `files=${(await pages[name].call('fileKey')).key}`
}

beforeAll(async () => {
  server = await testServer({ TRUST_PROXY: '1' })
  for (const name of names) pages[name] = testPage(server)
  await signUp('owner', 'professional', {})
  await signUp('collaborator', 'collaborator', { teamProfessional: ids.owner })
  await signUp('client', 'client', { professionalId: ids.owner, collaboratorId: [ids.collaborator] })
  await signUp('otherClient', 'client', { professionalId: ids.owner })
  await signUp('stranger', 'professional', {})
  await signUp('strangersClient', 'client', { professionalId: ids.stranger })
})
afterAll(async () => {
  for (const page of Object.values(pages)) page.close()
  await server.close()
})

const fetchFile = (name: Name, path: string, headers: Record<string, string> = {}) =>
  fetch(`${server.address}/files/${path}`, { headers: { Cookie: cookies[name] ?? '', ...headers } })

/** Uploads a file that was announced, as the page does. */
function send(name: Name, id: string, bytes: Buffer): Promise<void> {
  return new Promise((resolve, reject) => {
    const uploadUrl = `${server.address}/files/uploads/${id}`
    const headers = { Cookie: cookies[name] ?? '' }
    new Upload(bytes, { uploadUrl, headers, chunkSize: 1_000_000, onSuccess: () => resolve(), onError: reject }).start()
  })
}

const told = (bytes: Buffer, type = '') => ({ name: 'Señal "1".png', type, size: bytes.length })

type Meta = ImageMeta & { type: string }
const bodyPhotoOf = (client: Name) => ({ type: 'bodyPhoto', clientId: ids[client] }) as const
const uploadImage = (name: Name, meta: Omit<Meta, 'createdAt'>, bytes = png, type = '') =>
  pages[name].call('uploadImage', told(bytes, type), meta)

async function sendImage(name: Name, meta: Omit<Meta, 'createdAt'>, bytes = png, type = ''): Promise<string> {
  const id = await uploadImage(name, meta, bytes, type)
  await send(name, id, bytes)
  return id
}

async function sendDocument(visibleAllClients?: boolean, bytes = markup): Promise<string> {
  const id = await pages.owner.call('uploadDocument', told(bytes), diet)
  await send('owner', id, bytes)
  if (visibleAllClients === undefined) return id
  const entry = { docId: id, team: ids.owner, visibleAllClients, name: 'Dieta', removed: false }
  const { _id } = await server.services.db.filesForClients.insert(entry as never)
  if (visibleAllClients) return id
  await server.services.db.clients.update(ids.client, (client) => {
    client.documents = [_id]
  })
  return id
}

const uploadVoiceNote = (to: string) => pages.collaborator.call('uploadVoiceNote', told(wav), { to, duration: '00:07' })

async function sendVoiceNote(): Promise<string> {
  const id = await uploadVoiceNote(ids.client)
  await send('collaborator', id, wav)
  return id
}

async function sendSharedPicture(): Promise<string> {
  const id = await sendImage('stranger', { type: 'exercisePhoto' })
  await server.services.db.exercises.insert({ name: 'Sentadilla', public: true, images: [id] } as never)
  return id
}

async function sendLandingPicture(bytes = png): Promise<string> {
  const transformation1 = await sendImage('owner', { type: 'landingPhoto' }, bytes)
  await pages.owner.call('updateLandingPage', { ...firstLanding(), transformations: { transformation1 } })
  return transformation1
}

const replaced = (id: string) => sendLandingPicture().then(() => id)

const team: Name[] = ['owner', 'collaborator']
const wholeTeam: Name[] = [...team, 'client', 'otherClient']
const members = names.filter((name) => name !== 'visitor')

it.each<[what: string, collection: FileCollectionName, send: () => Promise<string>, seenBy: readonly Name[]]>([
  ['a logo', 'Images', () => sendImage('owner', { type: 'logo' }), names],
  ['a picture of the landing page', 'Images', sendLandingPicture, names],
  ['a picture that has left the landing page', 'Images', () => sendLandingPicture().then(replaced), team],
  ["the owner's photo", 'Images', () => sendImage('owner', { type: 'profilePhoto' }), wholeTeam],
  ["a collaborator's photo", 'Images', () => sendImage('collaborator', { type: 'profilePhoto' }), [...team, 'client']],
  ["a client's photo", 'Images', () => sendImage('client', { type: 'profilePhoto' }), [...team, 'client']],
  ['a progress photo', 'Images', () => sendImage('owner', bodyPhotoOf('client')), [...team, 'client']],
  [
    'a progress photo of a client whom the owner alone looks after',
    'Images',
    () => sendImage('owner', bodyPhotoOf('otherClient')),
    ['owner', 'otherClient'],
  ],
  ['an exercise picture', 'Images', () => sendImage('collaborator', { type: 'exercisePhoto' }), wholeTeam],
  ['a picture of the shared catalogue', 'Images', sendSharedPicture, members],
  ['a document for all clients', 'Documents', () => sendDocument(true), wholeTeam],
  ['a document for one client', 'Documents', () => sendDocument(false), [...team, 'client']],
  ['a document that no record names', 'Documents', () => sendDocument(), []],
  ['a voice note', 'VoiceNotes', sendVoiceNote, ['collaborator', 'client']],
])('Only people who may see it can open %s', async (_, collection, sendFile, seenBy) => {
  const id = await sendFile()
  const statuses = await Promise.all(names.map(async (name) => (await fetchFile(name, `${collection}/${id}`)).status))
  expect(names.filter((_name, index) => statuses[index] === 200)).toEqual(seenBy)
  expect(new Set([200, 404, ...statuses]).size).toBe(2)
})

it('Profile photos are sent only to pages of people who may see them', async () => {
  const photo = await sendImage('otherClient', { type: 'profilePhoto' })
  await Promise.all(names.map((name) => pages[name].subscribe('allProfileImages')))
  const seeing = names.filter((name) => pages[name].cache.collection('Images').get(photo))
  expect(seeing).toEqual(['owner', 'collaborator', 'otherClient'])
})

it.each<[what: string, ask: () => Promise<string>]>([
  ['a visitor', () => uploadImage('visitor', { type: 'logo' })],
  ["another client's photo", () => uploadImage('client', { type: 'profilePhoto', clientId: ids.otherClient })],
  ["a client's logo", () => uploadImage('client', { type: 'logo' })],
  ["a photo of another team's client", () => uploadImage('owner', bodyPhotoOf('strangersClient'))],
  ["another trainer's picture", () => uploadImage('owner', { type: 'logo', professionalId: ids.stranger })],
  ["a client's document", () => pages.client.call('uploadDocument', told(png), diet)],
  ['a voice note to a stranger', () => uploadVoiceNote(ids.strangersClient)],
])('Uploads are refused without permission: %s', async (_, ask) => {
  await expect(ask()).rejects.toHaveProperty('reason', expect.stringMatching(/^No (tienes permiso|puedes escribir)/))
})

it.each([
  ['Images', 5_485_760, 'Por favor, sube un archivo de tamaño menor de 5MB'],
  ['Documents', 31_457_280, 'Por favor, sube un archivo de tamaño menor de 30MB'],
  ['VoiceNotes', 31_457_280, 'Por favor, sube un archivo de tamaño menor de 30MB'],
] as const)('Files for %s can have up to %i bytes', async (collection, largest, reason) => {
  const announce = {
    Images: (size: number) => pages.owner.call('uploadImage', { name: 'a', type: '', size }, { type: 'logo' }),
    Documents: (size: number) =>
      pages.owner.call('uploadDocument', { name: 'a', type: '', size }, diet),
    VoiceNotes: (size: number) =>
      pages.owner.call('uploadVoiceNote', { name: 'a', type: '', size }, { to: ids.client, duration: '00:07' }),
  }[collection]
  await send('owner', await announce(largest), Buffer.concat([png], largest))
  await expect(announce(largest + 1)).rejects.toMatchObject({ reason })
  await expect(announce(0)).rejects.toMatchObject({ reason: 'El archivo está vacío' })
})

it('The last gigabyte of the disk is for the database: documents are refused, and pictures have to wait', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const usual = await statfs('.')
  const room = vi.mocked(statfs).mockResolvedValue({ ...usual, bsize: 4096, bavail: 1024 ** 3 / 4096 })
  await expect(sendDocument()).rejects.toMatchObject(refused('no se pueden subir archivos'))
  const id = await uploadImage('owner', { type: 'logo' })
  expect([(await ask('owner', id)).status, (await patch('owner', id, 0, png)).status]).toEqual([507, 507])
  expect(logged).toHaveBeenCalledTimes(2)
  logged.mockRestore()
  room.mockReset()
  expect([(await ask('owner', id)).status, (await patch('owner', id, 0, png)).status]).toEqual([200, 204])
})

/** Asks how much of an upload has arrived. */
const ask = (name: Name, id: string) =>
  fetch(`${server.address}/files/uploads/${id}`, {
    method: 'HEAD',
    headers: { 'Cookie': cookies[name], 'Tus-Resumable': '1.0.0' },
  })

const patch = (name: Name, id: string, offset: number, body: Buffer) =>
  fetch(`${server.address}/files/uploads/${id}`, {
    method: 'PATCH',
    headers: {
      'Cookie': cookies[name],
      'Tus-Resumable': '1.0.0',
      'Upload-Offset': String(offset),
      'Content-Type': 'application/offset+octet-stream',
    },
    body: new Uint8Array(body),
  })

it('An upload cannot exceed its announced size, and only the person who announced it can send it', async () => {
  const id = await uploadImage('owner', { type: 'logo' })
  expect((await patch('collaborator', id, 0, png)).status).toBe(403)
  expect((await patch('owner', id, 0, Buffer.concat([png, png]))).status).toBe(413)
  expect(await server.services.db.Images.get(id)).toBeUndefined()
})

it('A file cannot be deleted at the address of its upload', async () => {
  const id = await sendImage('owner', { type: 'logo' })
  const headers = { 'Cookie': cookies.owner, 'Tus-Resumable': '1.0.0' }
  expect((await fetch(`${server.address}/files/uploads/${id}`, { method: 'DELETE', headers })).status).toBe(405)
  expect((await fetchFile('visitor', `Images/${id}`)).status).toBe(200)
})

it('A new file cannot get the id of an existing one, even if the page asks for it', async () => {
  const note = await sendVoiceNote()
  await server.services.db.uploads.remove(note)
  await expect(pages.stranger.connection.call('uploadImage', [told(png), { type: 'logo' }], note))
    .rejects.toMatchObject({ reason: 'Este archivo ya se ha subido.' })
  expect(Buffer.from(await (await fetchFile('client', `VoiceNotes/${note}`)).arrayBuffer()).equals(wav)).toBe(true)
})

it('A photo that arrived after its call was repeated is not damaged when the first call goes on', async () => {
  const { writeFile: write } = await vi.importActual<typeof files>('node:fs/promises')
  let goOn: (() => void) | undefined
  vi.mocked(writeFile).mockImplementationOnce(async (...given) => {
    await new Promise<void>((resolve) => (goOn = resolve))
    return write(...given)
  })
  const again = testPage(server)
  await again.signIn(`${ids.owner.toLowerCase()}@example.com`, password)
  const announce = (page: TestPage) => page.connection.call('uploadImage', [told(png), { type: 'logo' }], 'sentTwice1')
  const late = announce(pages.owner)
  await expect.poll(() => goOn).toBeDefined()
  const id = await announce(again) as string
  await send('owner', id, png)
  goOn?.()
  expect(await late).toBe(id)
  expect(Buffer.from(await (await fetchFile('owner', `Images/${id}`)).arrayBuffer()).equals(png)).toBe(true)
  again.close()
})

it('The id of a deleted file cannot be used again, since mails to others may contain it', async () => {
  const former = await sendImage('owner', { type: 'logo' })
  await removeFile(server.services, 'Images', former)
  const broken = await uploadImage('owner', { type: 'logo' }, markup)
  await expect(send('owner', broken, markup)).rejects.toThrow('La foto debe ser una imagen')
  for (const id of [former, broken]) {
    await expect(pages.stranger.connection.call('uploadImage', [told(png), { type: 'logo' }], id))
      .rejects.toMatchObject({ reason: 'Este archivo ya se ha subido.' })
  }
})

/** Begins an upload whose bytes the test writes itself, so that the connection can stall or break. */
const beginPatch = (name: Name, id: string, size: number) =>
  request(`${server.address}/files/uploads/${id}`, {
    method: 'PATCH',
    headers: {
      'Cookie': cookies[name],
      'Tus-Resumable': '1.0.0',
      'Upload-Offset': 0,
      'Content-Type': 'application/offset+octet-stream',
      'Content-Length': size,
    },
  })

it('An interrupted upload continues where the connection has broken off', async () => {
  const bytes = Buffer.concat([png, Buffer.from(Array.from({ length: 3_000_000 }, (_, index) => index % 251))])
  const id = await uploadImage('owner', { type: 'logo' }, bytes)
  await new Promise<void>((resolve) => {
    const broken = beginPatch('owner', id, bytes.length)
    broken.on('error', () => resolve())
    broken.write(bytes.subarray(0, 1_500_000), () => setTimeout(() => broken.destroy(new Error('no signal')), 200))
  })
  const { headers: state } = await ask('owner', id)
  expect(Number(state.get('upload-offset'))).toBeGreaterThan(0)
  expect(Number(state.get('upload-offset'))).toBeLessThan(bytes.length)
  expect((await fetchFile('owner', `Images/${id}`)).status).toBe(404)

  await send('owner', id, bytes)
  expect(Buffer.from(await (await fetchFile('visitor', `Images/${id}`)).arrayBuffer()).equals(bytes)).toBe(true)
})

it('A device that comes back during the last byte is told that all has arrived once the file is stored', async () => {
  const id = await uploadImage('owner', { type: 'logo' })
  const lost = beginPatch('owner', id, png.length).on('error', () => {})
  lost.write(png.subarray(0, -1))
  const path = join(server.services.files.directory, id)
  await expect.poll(() => statSync(path).size).toBe(png.length - 1)

  vi.mocked(statfs).mockClear()
  const answer = ask('owner', id)
  await expect.poll(() => vi.mocked(statfs).mock.calls.length).toBe(1)
  const { readFile: read } = await vi.importActual<typeof files>('node:fs/promises')
  vi.mocked(readFile).mockImplementationOnce(async (...given) => {
    await new Promise((resolve) => setTimeout(resolve, 300))
    return read(...given)
  })
  lost.end(png.subarray(-1))
  const isComplete = (await answer).headers.get('upload-offset') === String(png.length)
  expect(Boolean(await server.services.db.Images.get(id))).toBe(isComplete)
})

it('Bytes that a killed server has left in memory are on the disk before the device is told of them', async () => {
  const id = await uploadImage('owner', { type: 'logo' })
  const path = join(server.services.files.directory, id)
  writeFileSync(path, png)
  const file = await open(path)
  const sync = vi.spyOn(Object.getPrototypeOf(file) as files.FileHandle, 'sync')
  onTestFinished(() => sync.mockRestore())
  await file.close()
  expect((await ask('owner', id)).headers.get('upload-offset')).toBe(String(png.length))
  expect(sync).toHaveBeenCalledOnce()
})

it('A picture that has arrived is not read again, however often the state of its upload is requested', async () => {
  const id = await sendImage('owner', { type: 'logo' })
  vi.mocked(readFile).mockClear()
  const headers = { 'Cookie': cookies.owner, 'Tus-Resumable': '1.0.0' }
  const ask = () => fetch(`${server.address}/files/uploads/${id}`, { method: 'HEAD', headers })
  const before = process.memoryUsage().heapUsed
  let most = 0
  const answers = await Promise.all(Array.from({ length: 500 }, async () => {
    const { status } = await ask()
    most = Math.max(most, process.memoryUsage().heapUsed - before)
    return status
  }))
  expect(new Set(answers)).toEqual(new Set([200]))
  expect(readFile).not.toHaveBeenCalled()
  expect(most).toBeLessThan(150e6)
})

it('Others can upload pictures after somebody has requested the state of his upload and left', async () => {
  const path = `/files/uploads/${await sendImage('owner', { type: 'logo' })}`
  const headers = { 'Cookie': cookies.owner, 'Tus-Resumable': '1.0.0' }
  for (let times = 0; times < 10; times++) {
    await new Promise<void>((gone) => {
      const asking = request(server.address + path, { method: 'HEAD', headers }).on('error', () => {}).on('close', gone)
      asking.end(() => asking.destroy())
    })
  }
  const other = await sendImage('stranger', { type: 'logo' })
  expect((await fetchFile('visitor', `Images/${other}`)).status).toBe(200)
})

it('Pictures are checked one after the other, and nobody has to wait for all those of somebody else', async () => {
  const announce = async (name: Name) => {
    const id = await uploadImage(name, { type: 'logo' })
    await patch(name, id, 0, png.subarray(0, -1))
    return id
  }
  const many = await Promise.all(Array.from({ length: 60 }, () => announce('owner')))
  const own = await announce('stranger')
  const order: Name[] = []
  const finish = (name: Name) => (id: string) =>
    patch(name, id, png.length - 1, png.subarray(-1)).then(() => order.push(name))
  const all = many.map(finish('owner'))
  await Promise.race(all)
  await finish('stranger')(own)
  expect(order.length).toBeLessThan(20)
  await Promise.all(all)
})

it.each([
  ['a picture', png, 'text/html', 'image/png', 'inline'],
  ['markup', markup, 'image/png', 'application/octet-stream', 'attachment'],
  ['markup', markup, 'text/html', 'application/octet-stream', 'attachment'],
  ['a script', markup, 'text/javascript', 'application/octet-stream', 'attachment'],
  ['a drawing', markup, 'image/svg+xml', 'application/octet-stream', 'attachment'],
  ['a document', markup, 'application/msword', 'application/msword', 'attachment'],
  ['a photo of an iPhone', Buffer.from('\0\0\0\x18ftypheic'), '', 'image/heic', 'attachment'],
  ['markup', markup, 'application/pdf', 'application/octet-stream', 'attachment'],
  ['a PDF', Buffer.from('%PDF-1.7 …'), 'text/html', 'application/pdf', 'inline'],
])('The type of %s is taken from its bytes, whatever the browser says', async (_, bytes, said, type, disposition) => {
  const id = await pages.owner.call('uploadVoiceNote', told(bytes, said), { to: ids.client, duration: '00:07' })
  await send('owner', id, bytes)
  const { headers } = await fetchFile('client', `VoiceNotes/${id}`)
  expect(headers.get('content-type')).toBe(type)
  expect(headers.get('content-disposition')).toBe(`${disposition}; filename*=UTF-8''Se%C3%B1al%20%221%22.png`)
  expect(headers.get('x-content-type-options')).toBe('nosniff')
  const policy = headers.get('content-security-policy')
  if (type === 'application/pdf') expect(policy).toBeNull()
  else expect(policy).toMatch(/default-src 'none'.*sandbox/)
})

it.each(['logo', 'landingPhoto', 'profilePhoto'] as const)('A %s that is no picture is refused', (type) =>
  expect(sendImage('owner', { type }, markup, 'image/png')).rejects.toThrow('La foto debe ser una imagen'))

it('A photo with few bytes but too many pixels is refused', () => {
  const huge = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\x0dIHDR\0\0\x40\0\0\0\x40\0', 'latin1')
  return expect(sendImage('client', { type: 'profilePhoto' }, huge)).rejects.toThrow('50 megapíxeles')
})

const taken = Buffer.from('\xff\xd8\xff\xfe\0\x08Madrid\xff\xd9', 'latin1')

it.each<[what: string, collection: FileCollectionName, reader: Name, send: () => Promise<string>]>([
  ['a public picture', 'Images', 'visitor', () => sendLandingPicture(taken)],
  ["a client's photo", 'Images', 'collaborator', () => sendImage('client', bodyPhotoOf('client'), taken)],
  ['a picture among the documents', 'Documents', 'client', () => sendDocument(true, taken)],
])('The place where %s was taken is removed, and no copy is left', async (_, collection, reader, sendFile) => {
  const id = await sendFile()
  const given = await (await fetchFile(reader, `${collection}/${id}`)).arrayBuffer()
  expect(Buffer.from(given).toString('hex')).toBe('ffd8ffd9'.padEnd(2 * taken.length, '0'))
  const copies = () => readdirSync(server.services.files.directory).filter((name) => name.startsWith(id))
  expect(copies()).toEqual([id])
  await removeFile(server.services, collection, id)
  expect(copies()).toEqual([])
})

async function earlierPicture(): Promise<string> {
  const meta = { type: 'logo', createdAt } as const
  const { _id: id } = await server.services.db.Images.insert({ ...told(taken), type: 'image/jpeg', meta })
  for (const name of [id, `${id}.public`]) writeFileSync(join(server.services.files.directory, name), taken)
  return id
}

it('Pictures of an earlier version lose their location data when somebody first opens them', async () => {
  const id = await earlierPicture()
  const folder = server.services.files.directory
  vi.mocked(readFile).mockClear()
  for (let times = 0; times < 2; times++) {
    const given = await (await fetchFile('visitor', `Images/${id}`)).arrayBuffer()
    expect(Buffer.from(given).toString('hex')).toBe('ffd8ffd9'.padEnd(2 * taken.length, '0'))
  }
  expect(readFile).toHaveBeenCalledOnce()
  expect(readdirSync(folder).filter((name) => name.startsWith(id))).toEqual([id])
})

it('A picture of an earlier version is shown before hundreds that somebody else has requested', async () => {
  const many = await Promise.all(Array.from({ length: 200 }, earlierPicture))
  const own = await earlierPicture()
  let shown = 0
  const ask = (id: string, address: string) =>
    fetchFile('visitor', `Images/${id}`, { 'X-Forwarded-For': address }).then(() => shown++)
  const all = many.map((id) => ask(id, '203.0.113.1'))
  await Promise.race(all)
  const earlier = shown
  await ask(own, '203.0.113.2')
  expect(shown - earlier).toBeLessThan(many.length / 2)
  await Promise.all(all)
})

it('An upload whose last answer was lost is reported as complete, even without its location data', async () => {
  const id = await sendImage('owner', { type: 'logo' }, taken)
  const headers = { 'Cookie': cookies.owner, 'Tus-Resumable': '1.0.0' }
  const { headers: state } = await fetch(`${server.address}/files/uploads/${id}`, { method: 'HEAD', headers })
  expect(['upload-offset', 'upload-length'].map((name) => state.get(name))).toEqual(['14', '14'])
})

it('Lists get the small version that was uploaded with a photo, or else the whole photo', async () => {
  const small = Buffer.from('\xff\xd8\xff\xd9', 'latin1')
  const file = { ...told(png), small: small.toString('base64') }
  const id = await pages.client.call('uploadImage', file, bodyPhotoOf('client'))
  await send('client', id, png)
  const earlier = await sendImage('client', bodyPhotoOf('client'))
  const seen = async (path: string) => Buffer.from(await (await fetchFile('client', `Images/${path}`)).arrayBuffer())
  expect(await Promise.all([`${id}?small`, id, `${earlier}?small`].map(seen))).toEqual([small, png, png])
  expect((await fetchFile('otherClient', `Images/${id}?small`)).status).toBe(404)
  const markedUp = { ...file, small: markup.toString('base64') }
  await expect(pages.client.call('uploadImage', markedUp, bodyPhotoOf('client'))).rejects.toMatchObject({
    reason: 'La foto debe ser una imagen',
  })
  await removeFile(server.services, 'Images', id)
  expect(readdirSync(server.services.files.directory).filter((name) => name.startsWith(id))).toEqual([])
})

type Replaced = 'profilePhoto' | 'logo' | 'landingPhoto'
it.each<[what: string, by: Name, type: Replaced, save: (id: string) => Promise<unknown>]>([
  ["a client's photo", 'client', 'profilePhoto', (id) =>
    pages.client.call('updateClientAccount', { _id: ids.client, name: 'Ana', surname: 'Gil' }, id)],
  ["a trainer's photo", 'owner', 'profilePhoto', (id) => pages.owner.call('updateLogoOrImage', ids.owner, id)],
  ['a logo', 'owner', 'logo', (id) => pages.owner.call('updateLogoOrImage', ids.owner, undefined, id)],
  ['a picture of the landing page', 'owner', 'landingPhoto', (transformation1) =>
    pages.owner.call('updateLandingPage', { ...firstLanding(), transformations: { transformation1 } })],
])('The old picture is shown until the new one has arrived: %s', async (_, by, type, save) => {
  const pictures = ['first', 'second', 'third'].map((text) => Buffer.from(`\xff\xd8\xff\0${text}`, 'latin1'))
  const seen = async (id: string) => {
    const answer = await fetchFile(type === 'profilePhoto' ? 'collaborator' : 'visitor', `Images/${id}`)
    return [(await answer.text()).slice(-5), answer.headers.get('cache-control') === 'no-cache']
  }
  await save(await sendImage(by, { type }, pictures[0]))
  const refused = await uploadImage(by, { type }, markup)
  await save(refused)
  expect(await seen(refused)).toEqual(['first', true])
  await expect(send(by, refused, markup)).rejects.toThrow('La foto debe ser una imagen')
  expect(await seen(refused)).toEqual(['first', true])

  const [late, last] = [await uploadImage(by, { type }, pictures[1]), await uploadImage(by, { type }, pictures[2])]
  await save(late)
  await save(last)
  expect(await seen(last)).toEqual(['first', true])
  await send(by, late, pictures[1]!)
  expect(await seen(last)).toEqual(['first', true])
  await send(by, last, pictures[2]!)
  expect(await seen(last)).toEqual(['third', false])
})

it.each<[what: string, send: () => Promise<string>, caching: string, vary: string | null]>([
  ['a logo for good', () => sendImage('owner', { type: 'logo' }), 'public, max-age=31536000, immutable', null],
  ['a photo of the landing page for an hour', sendLandingPicture, 'public, max-age=3600', null],
  ['a body photo for one login', () => sendImage('owner', bodyPhotoOf('client')), 'private, max-age=3600', 'Cookie'],
])('Caches may keep %s', async (_, sendFile, caching, vary) => {
  const { headers } = await fetchFile('owner', `Images/${await sendFile()}`)
  expect([headers.get('cache-control'), headers.get('vary')]).toEqual([caching, vary])
})

it.each([
  ['bytes=0-3', 206, 'RIFF', 'bytes 0-3/26'],
  ['bytes=20-', 206, '456789', 'bytes 20-25/26'],
  ['bytes=-2', 206, '89', 'bytes 24-25/26'],
  ['bytes=26-', 416, '', 'bytes */26'],
  ['bytes=0-1,4-5', 200, wav.toString(), null],
])('A player can load only a part of a voice note: %s', async (range, status, text, described) => {
  const answer = await fetchFile('client', `VoiceNotes/${await sendVoiceNote()}`, { Range: range })
  expect([answer.status, await answer.text(), answer.headers.get('content-range')]).toEqual([status, text, described])
})

it('Without the cookie, a link opens one document for some minutes, if its reader has access to that', async () => {
  const [id, other] = [await sendDocument(false), await sendDocument(true)]
  const linkOf = async (name: Name) => `/files/Documents/${id}?pass=${await pages[name].call('documentPass', id)}`
  const status = async (link: string, headers = {}) => (await fetch(server.address + link, { headers })).status
  const link = await linkOf('client')

  expect(await status(link)).toBe(200)
  expect(await status(link.replace(id, other))).toBe(404)
  expect(await status(`/files/Documents/${id}`, { Cookie: `files=${link.split('=')[1]}` })).toBe(404)
  expect(await status(await linkOf('otherClient'))).toBe(404)

  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6 * 60_000)
  expect(await status(link).finally(() => later.mockRestore())).toBe(404)
})

it('A browser can open the files of all people who are signed in on its tabs', async () => {
  const own = cookies.strangersClient
  cookies.strangersClient = [cookies.client, own].map((key, tab) => key.replace('files', `files-${tab}`)).join('; ')
  const photo = `Images/${await sendImage('strangersClient', { type: 'profilePhoto' })}`
  expect((await fetchFile('strangersClient', photo)).status).toBe(200)
  cookies.strangersClient = own
  expect((await fetchFile('client', photo)).status).toBe(404)
})

it('Access to a file ends with the login, and with the record that gave it', async () => {
  const photo = `Images/${await sendImage('strangersClient', { type: 'profilePhoto' })}`
  expect((await fetchFile('stranger', photo)).status).toBe(200)
  await server.services.db.clients.remove(ids.strangersClient)
  expect((await fetchFile('strangersClient', photo)).status).toBe(404)
  await pages.stranger.call('logout')
  expect((await fetchFile('stranger', photo)).status).toBe(404)

  const forged = (cookies.owner ?? '').replace(/\.\d+\./, '.99999999999.')
  const own = `Images/${await sendImage('owner', { type: 'exercisePhoto' })}`
  expect((await fetchFile('owner', own)).status).toBe(200)
  expect((await fetchFile('owner', own, { Cookie: forged })).status).toBe(404)
})

const invitation = () =>
  ({ type: 'collaborator', professionalId: ids.owner, email: '', name: '', surname: '', createdAt }) as const

it('An invited trainer can upload one photo, which is his once he joins', async () => {
  const { services } = server
  const guest = await services.db.guests.insert(invitation())
  const sendPhoto = async (bytes: Buffer) => {
    const id = await pages.visitor.call('uploadGuestPhoto', told(bytes), guest._id)
    await send('visitor', id, bytes)
    return id
  }
  await expect(sendPhoto(markup)).rejects.toThrow('La foto debe ser una imagen')
  const first = await sendPhoto(Buffer.concat([png, png]))
  expect(await sendPhoto(png)).toBe(first)
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  vi.mocked(statfs).mockResolvedValueOnce({ ...await statfs('.'), bavail: 0 })
  await expect(sendPhoto(png)).rejects.toThrow('no se pueden subir archivos')
  expect((await fetchFile('owner', `Images/${first}`)).status).toBe(404)

  const joined = await services.db.professionals.get(ids.collaborator)
  expect(await takeGuestPhoto(services, guest._id, joined!)).toBe(first)
  expect(await (await fetchFile('client', `Images/${first}`)).text()).toBe(png.toString())

  await services.db.guests.update(guest._id, (stored) => void (stored.enrolledAt = createdAt))
  await expect(sendPhoto(png)).rejects.toMatchObject({ reason: 'Esta invitación ya no es válida.' })
})

it('Photos of invited people who never join are deleted after a day, unfinished uploads after a month', async () => {
  const { services } = server
  const guest = await services.db.guests.insert(invitation())
  const unclaimed = await pages.visitor.call('uploadGuestPhoto', told(png), guest._id)
  await send('visitor', unclaimed, png)
  const unfinished = await uploadImage('owner', { type: 'logo' })
  const finished = await sendImage('owner', { type: 'logo' })

  const left = () => [unclaimed, unfinished, finished].map((id) => existsSync(join(services.files.directory, id)))
  const sweepAfter = (hours: number) => sweepUploads.run(services, new Date(Date.now() + hours * 60 * 60_000))
  await sweepAfter(0)
  expect(left()).toEqual([true, true, true])
  await sweepAfter(25)
  expect(left()).toEqual([false, true, true])
  await sweepAfter(25 * 30)
  expect(left()).toEqual([false, false, true])
  expect(await services.db.Images.get(unclaimed)).toBeUndefined()
  expect((await fetchFile('visitor', `Images/${finished}`)).status).toBe(200)
})

it('A collaborator who was removed can open no more files, with his cookie or by a link', async () => {
  const id = await sendDocument(true)
  const link = `${server.address}/files/Documents/${id}?pass=${await pages.collaborator.call('documentPass', id)}`
  const statuses = async () =>
    [(await fetchFile('collaborator', `Documents/${id}`)).status, (await fetch(link)).status]
  await server.services.db.clients.update(ids.client, (client) => void (client.subscriptionData.collaboratorId = []))
  expect(await statuses()).toEqual([200, 200])
  await pages.owner.call('deleteCollaborator', ids.collaborator)
  await expect.poll(statuses).toEqual([404, 404])
})
