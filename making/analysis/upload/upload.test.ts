/*
 * Runs the upload analysis against a host that is played by the test and a localStorage that lives
 * in memory. Each test gets a new host and emptied storage, so none sees the records or the index
 * of another. What reached the engine is read from host.asked in the order of the requests, and
 * the records are looked up again through keptRecordFor.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { analysingHost, memoryStorage } from '../testing'
import { analyseForUpload } from './analyse'
import { recordRejectionReason } from './check'
import { analysisSourceFieldFor, engineDeclarationWarning } from './engine'
import { fileKey } from './file'
import { keptRecordFor } from './kept'
import { addToRecord } from './lanes'
import { withWholeFileFaces } from './orders'
import { analyseSetSelective } from './sets'

/**
 * Each call makes a new object, but the same path and size give the same fileKey, so two calls
 * stand for one file.
 */
const film = (path: string, size = 7) => ({ path, name: path.split('/').at(-1)!, size })

let host: ReturnType<typeof analysingHost>
const storage = memoryStorage()

// The storage is one object for all tests and carries the index of records, so it has to be
// emptied by hand.
beforeEach(() => {
  host = analysingHost()
  storage.clear()
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('desktopApi', host.api)
})
afterEach(() => vi.unstubAllGlobals())

test('two analyses of one file follow each other, and the second starts from the first', async () => {
  // Both are started before either has ended; the second can only be cached if it waited for the
  // first.
  const [first, second] = await Promise.all([
    analyseForUpload(film('/a.mp4'), { label: 'reference' }),
    analyseForUpload(film('/a.mp4')),
  ])
  expect([first.cached, second.cached]).toEqual([false, true])
  expect(host.asked[1]!.baseRecord).toBe(first.jsonPath)
  expect(first.transport).toBe(`lokaler Sidecar (${fileKey(film('/a.mp4'))})`)
  expect(await first.reportBlob!.text()).toContain('analysis-format: vdm2-prose-v3')
})

test('an analysis begins with what one that was stopped had found', async () => {
  const stopped = analysingHost(() => ({ run: { cancelled: true } }))
  vi.stubGlobal('desktopApi', stopped.api)
  await expect(analyseForUpload(film('/a.mp4'))).rejects.toThrow('abgebrochen')
  vi.stubGlobal('desktopApi', host.api)
  await analyseForUpload(film('/a.mp4'))
  // This host was asked nothing before the swap, so its first request belongs to the second
  // analysis.
  expect(host.asked[0]!.baseRecord).toContain(`/keep/${fileKey(film('/a.mp4'))}/`)
})

test('what several add to a record stays there, also while its film is analysed again', async () => {
  const { jsonPath } = await analyseForUpload(film('/a.mp4'))
  const add = (stage: string) =>
    addToRecord(jsonPath, (known) => ({ ...known, stages: { ...known.stages, [stage]: {} } }))
  // If both additions read the record at the same time, the later write would drop the stage of
  // the earlier one.
  await Promise.all([analyseForUpload(film('/a.mp4')), add('ocr'), add('faces')])
  expect(Object.keys((await keptRecordFor(film('/a.mp4')))!.record.stages!)).toEqual(['ocr', 'faces'])
})

test('a second look beside the first waits for nobody', async () => {
  const [, look] = await Promise.all([
    analyseForUpload(film('/a.mp4')),
    analyseForUpload(film('/a.mp4'), { alongside: true }),
  ])
  // The ending is the one that besideKeyOf gives, which keeps the record of the look apart from
  // the first.
  expect(host.asked.map(({ mediaId }) => mediaId.endsWith('-look'))).toEqual([false, true])
  expect(look.jsonPath).toContain('-look')
})

test('what has to be loaded first is told with its size before it begins, and speech is never among it', async () => {
  const told: (string | undefined)[] = []
  // 470e6 bytes are told as 0,5 GB; with the 650e6 for speech added it would be 1,1 GB.
  host.api.vdm2.status = async () => ({
    runtime: { isReady: false, hearsSpeech: false, downloadBytes: 470e6, speechBytes: 650e6 },
  })
  // The check sits inside the mock because it has to hold at the moment when loading begins; later
  // events add to the list.
  const ensureRuntime = vi.fn(async (_: { tiers: string[] }) => {
    expect(told).toEqual(['Für die Videoanalyse werden einmalig 0,5 GB geladen…'])
    return {}
  })
  vi.stubGlobal('desktopApi', { ...host.api, vdm2: { ...host.api.vdm2, ensureRuntime } })
  await analyseForUpload(film('/a.mp4'), { onProgress: ({ summary }) => told.push(summary) })
  // This also fails when nothing was loaded at all, as there would be no last call.
  expect(ensureRuntime.mock.lastCall![0].tiers).not.toContain('audio')
})

test('an analysis is kept until its file changes', async () => {
  expect(await keptRecordFor(film('/a.mp4'))).toBeNull()
  await analyseForUpload(film('/a.mp4'))
  expect(await keptRecordFor(film('/a.mp4'))).toMatchObject({ kept: true, transport: 'gespeicherte Analyse' })
  // This takes the index away, so the record must be found by its place in the keep folder.
  storage.clear()
  expect(await keptRecordFor(film('/a.mp4'))).toMatchObject({ kept: true })
  // Another film of the same name and size.
  host.modified['/a.mp4'] = 500
  // Path and size, and so the key, are the same as before; only the time of the last change
  // differs, by more than the 2 ms allowed.
  expect(await keptRecordFor(film('/a.mp4'))).toBeNull()
})

test('an analysis that was stopped before it saw anything is none; one beside it may be', async () => {
  // The first run takes the cancelled record, and each one after it gets an empty one.
  const found = [{ run: { cancelled: true } }]
  vi.stubGlobal('desktopApi', analysingHost(() => found.shift() ?? {}).api)
  const first = analyseForUpload(film('/a.mp4')).catch(() => {})
  const beside = await analyseForUpload(film('/a.mp4'), { alongside: true })
  await first
  // The record under the plain key is cancelled and has no shots, so the search goes on to the one
  // beside it.
  expect(await keptRecordFor(film('/a.mp4'))).toMatchObject({ jsonPath: beside.jsonPath })
})

test('a video that was fetched again keeps its name', () => {
  // The folder after link-downloads is cut out before hashing: a1 and b2 both leave
  // /u/link-downloads/Meer.mp4.
  const at = (folder: string) => fileKey(film(`/u/link-downloads/${folder}/Meer.mp4`))
  expect(at('a1')).toBe(at('b2'))
  expect(fileKey(film('/u/other/a1/Meer.mp4'))).not.toBe(fileKey(film('/u/other/b2/Meer.mp4')))
})

// The first record has a run as well, which shows that the old envelope is refused before run is
// looked at. The third has no run and passes by the start_s one level down.
test.each([
  [{ analysis_meta: { version: 3 }, run: {} }, /old Z&Q envelope/],
  [[], /not a JSON object/],
  [{ shots: { list: [{ start_s: 0 }] } }, null],
  [{ media: {} }, /no top-level `run`/],
])('the gateway takes %j unless there is a reason', (record, reason) => {
  const found = recordRejectionReason(record)
  if (reason) expect(found).toMatch(reason)
  else expect(found).toBeNull()
})

// One second is the longest pause: 2 is cut to 1, 0.5 stays, and a missing value becomes 1.
test.each([
  [2, 1],
  [0.5, 0.5],
  [undefined, 1],
])('faces asked for every %s s are looked for every %s s, everywhere', (faces, every) => {
  const order = {
    why: 'Schnitt',
    vdm2: {
      only: ['shots'],
      ranges: [[1, 2]] as [number, number][],
      ...(faces && { sampleEvery_s: { faces } }),
    },
  }
  // The plain list of ranges moves under '*' for the other stages, while faces gets an empty list
  // of its own.
  expect(withWholeFileFaces(order)).toEqual({
    why: 'Schnitt',
    vdm2: { only: ['shots', 'faces'], ranges: { '*': [[1, 2]], faces: [] }, sampleEvery_s: { faces: every } },
  })
})

const orders = {
  reference: { vdm2: { only: ['shots'] } },
  targets: [{ vdm2: { only: ['music'] }, why: 'Takt' }],
}

test('only what the gateway orders is analysed, first quickly and then as planned', async () => {
  // The plan has no order for the reference and null for the target, so both requests of the
  // second pass name no stages.
  const gateway = {
    skim: vi.fn(async () => orders),
    plan: vi.fn(async () => ({ kind: 'vlog', targets: [null] })),
  }
  const onProgress = vi.fn()
  const set = await analyseSetSelective(film('/r.mp4'), [film('/t.mp4')], {
    gateway,
    prompt: 'Kurz',
    durationOf: async () => 12,
    onProgress,
  })
  expect(gateway.skim).toHaveBeenCalledWith([12], expect.anything())
  expect(host.asked.map(({ only }) => only)).toEqual([['shots'], ['music'], undefined, undefined])
  expect(set.analysisPlan).toMatchObject({ kind: 'vlog' })
  expect(onProgress).toHaveBeenCalledWith(
    expect.objectContaining({ clip: 'target', index: 0, phase: 'skim', why: 'Takt' }),
  )
})

test('without an answer of the gateway everything is analysed, and a stop is none', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // It looks like a stop, but the signal was not aborted, so it must count as a missing answer.
  const down = async () => Promise.reject(new DOMException('The operation was aborted', 'AbortError'))
  const stopping = new AbortController()
  const keptTargets = [(await analyseForUpload(film('/t.mp4')))!]
  const set = (gateway: Parameters<typeof analyseSetSelective>[2]['gateway']) =>
    analyseSetSelective(film('/r.mp4'), [film('/t.mp4')], {
      gateway,
      keptTargets,
      durationOf: async () => 1,
      signal: stopping.signal,
    })
  // The analysis that made the kept target was counted too and has to go first.
  host.asked.length = 0
  expect((await set({ skim: down, plan: down })).analysisPlan).toBeNull()
  // Without skim orders the kept target is not used, so both films are analysed.
  expect(host.asked.map(({ source }) => source)).toEqual(['/r.mp4', '/t.mp4'])
  host.asked.length = 0
  await set({ skim: async () => orders, plan: down })
  // Here the kept target stands in both passes, and only the reference is analysed, once in each.
  expect(host.asked.map(({ source }) => source)).toEqual(['/r.mp4', '/r.mp4'])
  // Now the signal itself is aborted, and its own reason must come out instead of a full analysis.
  const stop = async () => {
    stopping.abort(new Error('Abgebrochen'))
    return down()
  }
  await expect(set({ skim: stop, plan: stop })).rejects.toThrow('Abgebrochen')
})

test.each([
  [null, false, null, /nicht erreichbar \(Zeit\)/],
  [null, true, 'vdm2', /nicht erreichbar/],
  [[], true, 'vdm2', /keine wählbaren Analyse-Quellen/],
  [['other'], true, null, null],
  [['vdm2'], false, 'vdm2', null],
])('a gateway with the sources %j, asked with %s, is told %s', async (names, explicit, field, warning) => {
  // Null plays a gateway that gives no diagnosis, and an empty list one that answers but names no
  // sources.
  const diagnose = async () => ({
    ok: names !== null,
    reason: 'Zeit',
    analysisSource: null,
    analysisSources: names?.length ? names : null,
  })
  expect(await analysisSourceFieldFor('vdm2', { diagnose, explicit })).toBe(field)
  const told = await engineDeclarationWarning('vdm2', diagnose)
  if (warning) expect(told).toMatch(warning)
  else expect(told).toBeNull()
})
