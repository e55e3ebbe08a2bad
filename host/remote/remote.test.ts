import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { filePathOf, toLocalMediaUrl } from '@/common/media'
import { runHandler, type Sender } from '@/host/handlers'
import { projectManager } from '@/host/projects'
import { type PcHost, startPcHost } from '@/platform/standins/pcHost'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { registerRemote, takeOverHeavyHandlers } from '.'

const folder = mkdtempSync(join(tmpdir(), 'zq-remote-'))
const footage = join(folder, 'Urlaub am Meer.mp4')
const made = join(folder, 'pc', 'made.wav')
let pc: PcHost
let model: StandInServer

/**
 * Gathers what windows are told in all tests and is not emptied between them, so an expectation
 * has to look for its entry and can't compare the whole list.
 */
const told: unknown[] = []
/**
 * Stands in for a window: leave aborts the signal by which handlers notice that the window has
 * gone.
 */
const page = (gone = new AbortController()) => {
  const sender = {
    notify: (event: string, payload: unknown) => told.push([event, payload]),
    notifyKey: (event: string, key: string, payload: unknown) => told.push([event, key, payload]),
    gone: gone.signal,
  }
  return { sender: sender as unknown as Sender, leave: () => gone.abort() }
}
// biome-ignore lint/suspicious/noExplicitAny: each request answers something else
type Answer = any
/**
 * Each request comes from a window of its own that stays open, so nothing asked this way is given
 * back by a closing window.
 */
const ask = (message: string, ...args: unknown[]) =>
  runHandler(page().sender, message, args) as Promise<Answer>

/** A device as a user has it: its own folders, and the PC's address and key. */
beforeAll(async () => {
  // Echoes the path and the authorization it receives, which shows what the relay has passed on.
  model = await startServer((request, response) =>
    response.end(JSON.stringify({ path: request.url, key: request.headers.authorization ?? null })),
  )
  pc = await startPcHost({
    folder: join(folder, 'pc'),
    relays: { ollama: `${model.url}/own` },
    // Speaking reads the file at the path it was given and turns the bytes round, so a right
    // answer proves that both arrived. Every operation not named here fails with EMEMORY.
    invoke: (operation, [first], { tell }) => {
      if (operation === 'voices:speak') {
        tell('voices:progress', { phase: 'speak' })
        const { refAudio, data } = first as { refAudio: string; data: Uint8Array }
        return { ok: true, size: readFileSync(refAudio).length, data: Buffer.from(data).reverse() }
      }
      if (operation === 'lipsync:sync') return { ok: true, path: made }
      throw Object.assign(new Error('Die Karte ist voll.'), { code: 'EMEMORY' })
    },
  })
  writeFileSync(footage, 'Meer und Wind')
  writeFileSync(made, 'Ton')
  vi.stubEnv('ZRQ_USER_DATA', join(folder, 'device'))
  vi.stubEnv('ZRQ_PROJECTS_ROOT', join(folder, 'projects'))
  // Names a file that doesn't exist, so that pcHostHere finds no program that happens to run on
  // this machine.
  vi.stubEnv('ZQ_PC_HOST_FILE', join(folder, 'none.json'))
  for (const name of ['projects', 'device']) mkdirSync(join(folder, name))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await Promise.all([pc.close(), model.close()])
  rmSync(folder, { recursive: true })
})

const connect = async () => {
  // The slow restart keeps a request with duz open for 50 ms while others finish, which the test
  // of simultaneous switches needs.
  await registerRemote({ restartEditing: () => sleep(50, true), quit() {} })
  takeOverHeavyHandlers()
}

test('without a PC every request says so in one sentence, and nothing else changes', async () => {
  // Has to come before address and key are stubbed, since this test needs a copy that was given no
  // PC.
  await connect()
  expect(await ask('remote:config')).toBeNull()
  expect(await ask('remote:localEngines')).toBeNull()
  expect(await ask('gpuLease:acquire', 'Film')).toBeNull()
  expect(await ask('remote:setLocalEngines', { duz: true })).toEqual({
    ok: false,
    error: 'Nur in der App auf einem anderen Gerät.',
  })
  for (const request of ['submit', 'events', 'command', 'fetchVideo', 'fetchProject'])
    await expect(ask(`remote:job.${request}`, 'a', {})).rejects.toThrow(
      'Diese App ist nicht mit einem PC verbunden.',
    )
  await expect(ask('remote:jobDesk', 'next')).rejects.toThrow('not a job runner')
  // Without a PC takeOverHeavyHandlers leaves voices:speak without a handler, so the request fails
  // as an unknown one.
  await expect(ask('voices:speak', {})).rejects.toThrow('No handler')
})

test('the PC speaks with files and bytes of this device, and what it tells reaches the window', async () => {
  // givenPc cuts the slash at the end; otherwise address and path would meet with two slashes.
  vi.stubEnv('ZQ_PC_ADDRESS', `${pc.url}/`)
  vi.stubEnv('ZQ_PC_KEY', pc.key)
  await connect()
  const data = new Uint8Array([1, 2, 250])
  const answer = await ask('voices:speak', { refAudio: footage, data, outPath: join(folder, 'x.wav') })
  // "Meer und Wind" has 13 bytes, so the PC has read the content of the footage.
  expect(answer).toMatchObject({ ok: true, size: 13 })
  expect([...answer.data]).toEqual([250, 2, 1])
  expect(told).toContainEqual(['voices:progress', { phase: 'speak' }])
  // The place for the result is a path of this device and means nothing to the PC, so it stays out
  // of what is sent.
  expect(pc.operations.at(-1)!.args[0]).not.toHaveProperty('outPath')

  // What it made comes here, to the place that was asked for.
  const wanted = join(folder, 'lips.mp4')
  expect(await ask('lipsync:sync', { outPath: wanted })).toEqual({ ok: true, path: wanted })
  expect(readFileSync(wanted, 'utf8')).toBe('Ton')
  // Message and code both have to survive the way back, since callers may tell failures apart by
  // the code.
  await expect(ask('vdm2:warm')).rejects.toMatchObject({ message: 'Die Karte ist voll.', code: 'EMEMORY' })
  await expect(ask('vdm2:analyze', { source: '/etc/hostname.none' })).rejects.toMatchObject({
    code: 'EPARAM',
  })
})

test('a file travels once, until it is another one', async () => {
  // Relies on the test before, which has already sent the footage.
  const id = await ask('remote:stagedBlob', footage)
  await ask('voices:speak', { refAudio: footage, data: new Uint8Array() })
  expect(pc.files.all().filter(({ name }) => name === 'Urlaub am Meer.mp4')).toHaveLength(1)
  expect(await ask('remote:stagedBlob', footage)).toBe(id)
  // The content stays the same. The other time alone makes it a different file, of which the PC
  // has no copy yet.
  utimesSync(footage, 1, 1)
  expect(await ask('remote:stagedBlob', footage)).toBeNull()
})

test('programs of this device reach the servers of the PC, strangers do not', async () => {
  const { baseUrl, apiKey } = await ask('remote:config')
  expect(process.env.OLLAMA_BASE_URL).toBe(`${baseUrl}/v1/relay/ollama`)
  const answer = await fetch(`${baseUrl}/v1/relay/ollama/api/tags?a=1`)
  // The relay puts the path behind /own and keeps the query. The key is null because the request
  // brought none and the relay added none.
  expect(await answer.json()).toEqual({ path: '/own/api/tags?a=1', key: null })
  // baseUrl has a path of its own. Whoever knows only the origin and leaves that path out gets a
  // 404.
  expect((await fetch(`${new URL(baseUrl).origin}/v1/relay/ollama/api/tags`)).status).toBe(404)
  expect(apiKey).not.toContain(pc.key)
})

test('the card goes from one to the next, also when a window dies with it', async () => {
  const [first, second] = [page(), page()]
  expect(await runHandler(first.sender, 'gpuLease:acquire', ['Film'])).toEqual(expect.any(String))
  const waiting = runHandler(second.sender, 'gpuLease:acquire', ['Stimme'])
  // The first window may leave only once the second stands in line, or no handover would be
  // tested.
  await expect.poll(() => pc.leases.waiting()).toEqual(['Stimme'])
  // Nobody gives the card back here: the abort runs the release that keep has attached to the
  // window.
  first.leave()
  const id = await waiting
  expect(pc.leases.holder()).toBe('Stimme')
  await ask('gpuLease:release', id)
  // The handler doesn't wait for the PC when it releases, so the holder may change a moment after
  // the answer.
  await expect.poll(() => pc.leases.holder()).toBeNull()
})

/** A project as the PC's own copy makes it, with a film and the device's footage in it. */
async function projectOnPc() {
  const root = join(folder, 'pc-projects')
  mkdirSync(root, { recursive: true })
  const made = await projectManager.createProject('Am Meer', {
    fps: 25,
    resolution: { width: 640, height: 360 },
  })
  if (!made.success) throw new Error(made.error)
  const path = join(root, 'Am Meer')
  const { cpSync } = await import('node:fs')
  cpSync(made.projectPath, path, { recursive: true })
  // Left in place, it would count as an earlier copy with the same id, and the first arrival would
  // meet a project that never came from the PC.
  rmSync(made.projectPath, { recursive: true })
  mkdirSync(join(path, 'Renders'))
  writeFileSync(join(path, 'Renders', 'Am Meer.mp4'), 'Film')
  return { path, id: made.projectId }
}

test('a whole request comes back as a project with its film, and later states leave alone what was done here', async () => {
  const { path, id: projectId } = await projectOnPc()
  const footageThere = join(path, 'assets', 'media', 'video', 'meer.mp4')
  // One whole round: submit, take the run from the desk as the PC would, finish it, then fetch
  // film and project. Each round brings the same project id, so the outcome depends on what has
  // happened to the copy here since the last one.
  const runJob = async () => {
    const { id } = await ask('remote:job.submit', {
      prompt: 'Schneide',
      targets: [{ path: footage, name: 'Meer' }],
    })
    const { job } = await pc.desk.next(AbortSignal.timeout(5000))
    const [target] = job!.targets as { path: string; name: string }[]
    expect(target!.name).toBe('Meer')
    writeFileSync(footageThere, readFileSync(target!.path))
    // Both are paths of the PC. Here outputPath has to lead into the arrived project, and source
    // back to the footage that was sent.
    const chatMessages = [{ id: 'm', outputPath: join(path, 'Renders', 'Am Meer.mp4'), source: target!.path }]
    const result = { project: path, video: join(path, 'Renders', 'Am Meer.mp4'), chatMessages }
    await pc.desk.tell(pc.desk.get(id)!, [{ type: 'done', result }])
    const { events } = await ask('remote:job.events', id, 0)
    expect(events.map(({ type }: { type: string }) => type)).toEqual(['queued', 'started', 'done'])
    const { result: sent } = events.at(-1)
    // Comes before the project, because unpack looks for the film of this job to put it in its
    // place. Without one, placeFilm returns null and outputPath is null too.
    const film = await ask('remote:job.fetchVideo', id, sent)
    expect(readFileSync(film, 'utf8')).toBe('Film')
    return ask('remote:job.fetchProject', id, sent)
  }
  const first = await runJob()
  const film = join(first.projectPath, 'Renders', 'Am Meer.mp4')
  expect(first).toMatchObject({ projectId, projectName: 'Am Meer', outputPath: film, missing: [] })
  expect(first.chatMessages).toEqual([{ id: 'm', outputPath: film, source: footage }])
  expect(readFileSync(film, 'utf8')).toBe('Film')
  expect(readFileSync(join(first.projectPath, 'assets/media/video/meer.mp4'), 'utf8')).toBe('Meer und Wind')

  // The next state takes the place of one that nobody touched.
  const second = await runJob()
  // arrivedAt still equals last_saved_at and there is no journal, so the old copy makes room and
  // its path can be used again.
  expect(second).toMatchObject({ projectId, projectPath: first.projectPath })
  const manifest = join(second.projectPath, 'project.json')
  const { last_saved_at: arrived, ...known } = JSON.parse(readFileSync(manifest, 'utf8'))
  // Any time other than arrivedAt counts as work done here, so the third arrival gets a new id and
  // a folder of its own.
  const saved = { ...known, last_saved_at: '2030-01-01T00:00:00.000Z' }
  writeFileSync(manifest, JSON.stringify(saved))
  const third = await runJob()
  expect(third.projectPath).not.toBe(second.projectPath)
  expect(third.projectId).not.toBe(projectId)
  expect(existsSync(second.projectPath)).toBe(true)

  // Nor of one with edits that a killed application could not save any more.
  writeFileSync(manifest, JSON.stringify({ ...saved, last_saved_at: arrived }))
  // The times match again, so only the journal can now keep the copy from being replaced.
  const unsaved = { entries: [{}], timeline: { tracks: [] } }
  writeFileSync(join(second.projectPath, 'timeline', 'unsaved.json'), JSON.stringify(unsaved))
  expect((await runJob()).projectId).not.toBe(projectId)
  expect(existsSync(second.projectPath)).toBe(true)

  rmSync(footage)
  const gone = { type: 'error', message: 'Diesen Lauf kennt der PC nicht.' }
  expect(await ask('remote:job.events', 'unknown', 0)).toMatchObject({ events: [gone] })
  // None of the four arrivals may leave behind the folder in which it was put together.
  expect(readdirSync(join(folder, 'projects')).filter((name) => name.startsWith('.zq-making'))).toEqual([])
})

test('pictures that have to be judged are brought along', async () => {
  // The space and the ampersand have to survive the encoding in the media address and the way
  // back.
  const picture = join(folder, 'pc', 'Mia & Tom.png')
  writeFileSync(picture, 'Bild')
  const { id } = await ask('remote:job.submit', { prompt: 'Werbung', targets: [] })
  // The same picture as an address and as a plain path: both have to lead to one copy on this
  // device.
  const card = { items: [{ id: 'mia', images: [{ url: toLocalMediaUrl(picture) }, { url: picture }] }] }
  const message = { id: 'm', role: 'auto_review', card }
  await pc.desk.tell(pc.desk.get(id)!, [{ type: 'messages', messages: [message] }])
  // Starts at 1 to pass over the queued event, so the messages come first.
  const { events } = await ask('remote:job.events', id, 1)
  const [first, second] = events[0].messages[0].card.items[0].images
  expect(readFileSync(second.url, 'utf8')).toBe('Bild')
  expect(second.url).not.toBe(picture)
  expect(filePathOf(first.url)).toBe(second.url)
})

test('a run on the PC draws on the card of this device, where the user wants that', async () => {
  // Answers with a status, a type and a text that depend on the request, so all three show whether
  // the run really reached this server.
  const own = await startServer(async (request, response) => {
    response.writeHead(201, { 'content-type': 'image/png' })
    response.end(`${request.method} ${request.url} ${await text(request)}`)
  })
  expect(
    await ask('remote:setLocalEngines', { image: true, comfyUrl: `${own.url.slice('http://'.length)}/` }),
  ).toMatchObject({
    ok: true,
    engines: { image: true, video: false, comfyUrl: own.url },
  })
  const { id } = await ask('remote:job.submit', { prompt: 'Werbung', targets: [] })
  // From the next one on; this one waits for its pictures, also after a restart.
  await ask('remote:setLocalEngines', { image: false })
  // Kept as a promise, since there is nothing after the first event until the desk hands the run
  // out below.
  const events = ask('remote:job.events', id, 1)
  const jobs = await pc.desk.next(AbortSignal.timeout(5000))
  // Earlier requests of these tests were left unfinished.
  for (let job = jobs.job; job && job.id !== id; job = (await pc.desk.next(AbortSignal.timeout(5000))).job)
    await pc.desk.tell(pc.desk.get(job.id)!, [{ type: 'cancelled' }])
  // image was on at the submission and is off by now: the run keeps what held when it was
  // submitted.
  expect(pc.desk.get(id)!.job.engines).toEqual(['image'])
  const headers = { authorization: `Bearer ${pc.key}`, 'x-zq-role': 'runner' }
  // What stands before /prompt picks the engine on the PC. The own server sees only /prompt?a=1.
  const address = `${pc.url}/v1/relay/host/jobs/current/engine/comfy-image/prompt?a=1`
  const answer = await fetch(address, { method: 'POST', headers, body: 'Bild' })
  expect([answer.status, answer.headers.get('content-type')]).toEqual([201, 'image/png'])
  expect(await answer.text()).toBe('POST /prompt?a=1 Bild')
  await events
  await own.close()
  // With its server gone, the device still answers the wish, with grant's 502, so the run isn't
  // left waiting.
  expect((await fetch(address, { headers })).status).toBe(502)
  await pc.desk.tell(pc.desk.get(id)!, [{ type: 'cancelled' }])
})

test('switches and an address that change at once all count, whichever is answered last', async () => {
  const changes = [{ duz: true }, { comfyUrl: 'http://127.0.0.1:8200' }, { video: true }]
  // Only the first change names duz and waits for the restart. Its answer reads the store
  // afterwards and so holds the other two changes as well.
  const [first] = await Promise.all(changes.map((next) => ask('remote:setLocalEngines', next)))
  const all = { duz: true, image: false, video: true, comfyUrl: 'http://127.0.0.1:8200' }
  expect([first.engines, await ask('remote:localEngines')]).toEqual([all, all])
})

test('a PC that is switched off is said so, and its work counts as going on', async () => {
  // Nothing answers from here on, so this test has to stay the last.
  await pc.close()
  // next stays at 3, so a later request can go on from the same event.
  expect(await ask('remote:job.events', 'any', 3)).toEqual({ state: 'away', events: [], next: 3 })
  expect(await ask('voices:probe')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Der PC antwortet nicht/),
    // As the PC tells it of voices that can't speak.
    models: {},
  })
  // acquire catches the failed request and answers null, just as it does without a PC.
  expect(await ask('gpuLease:acquire')).toBeNull()
})
