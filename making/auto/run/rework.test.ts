import { expect, onTestFinished, test, vi } from 'vitest'
import type { RunControl, RunIo, StepControl } from '@/making/runs'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import { createManifest, loadManifest } from '../manifest'
import { asDesktopFs, filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest } from '../records'
import { storyboard } from '../sheets/testing'
import { runRework } from './rework'

vi.mock('./server', () => ({ startLocalServer: async () => {} }))
vi.mock('@/making/world/proxy', async (original) => ({
  ...(await original<object>()),
  initKeyStatus: async () => {},
}))
const missing = vi.hoisted((): string[][] => [])
/** What the clips found ordered. */
const known = vi.hoisted((): unknown[] => [])
vi.mock('../steps', () => ({
  CLIP_STEPS: [
    {
      id: 'clips',
      label: () => 'Clips',
      async run({ assets }: AutoVideoManifest, _deps: object, ctl: StepControl<AutoVideoManifest>) {
        missing.push(['s1', 's2'].filter((id) => !assets.shots[id]))
        known.push(ctl.state().clipOrders?.s1?.job)
        await ctl.keep({ clipOrders: { s1: { engineId: 'gen4.5', job: { id: known.length }, seed: 1 } } })
        throw new Error('Die Karte ist voll.')
      },
    },
  ],
}))

const shot = (mediaId: string) => ({
  mediaId,
  path: `/p/${mediaId}.mp4`,
  url: '',
  kind: 'video',
  durationS: 4,
  engineId: null,
})

const [scene] = storyboard!.scenes
const film = {
  ...storyboard!,
  scenes: [{ ...scene!, narration: [], shots: ['s1', 's2'].map((id) => ({ ...scene!.shots[0]!, id })) }],
}

test.each([
  ['a clip that could not be made again still counts as the film’s', { shots: ['s1', 's2'] }],
  [
    'a clip whose making was cut off by a crash is not made along with another one',
    { shots: ['s1'], history: ['s2'] },
  ],
])('%s', async (_, { shots, history = [] }: { shots: string[]; history?: string[] }) => {
  missing.length = 0
  known.length = 0
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { fs: asDesktopFs(fs) })
  onTestFinished(() => void vi.unstubAllGlobals())
  const manifest = {
    ...createManifest({ runId: 'r', brief: DEFAULT_AUTO_BRIEF, storyboard: film }),
    assets: { shots: Object.fromEntries(shots.map((id) => [id, shot(id)])), lines: {}, sfx: {} },
    shotHistory: Object.fromEntries(history.map((id) => [id, [shot(id)]])),
  } as unknown as AutoVideoManifest
  const ask = async (manifest: AutoVideoManifest, note: string) => {
    const work = runRework({
      projectPath: '/p',
      manifest,
      shotId: 's1',
      note,
      io: { nextMsgId: () => 'm', pushMessage() {}, patchMessage() {} } as unknown as RunIo,
      ctl: { signal: new AbortController().signal, setLabel() {}, setStatus() {} } as unknown as RunControl,
      createDeps: async () => ({}) as AutoDeps,
    })
    await expect(work).rejects.toThrow('Die Karte ist voll.')
    return (await loadManifest(fs, '/p', 'r'))!
  }
  const left = await ask(manifest, 'Mehr Dampf')
  expect(Object.keys(left.assets.shots)).toEqual(shots)
  expect(missing).toEqual([['s1']])
  // What was paid for is fetched by whoever asks for the same.
  await ask(await ask(left, 'Mehr Dampf'), 'Ohne Dampf')
  expect(known).toEqual([undefined, { id: 1 }, undefined])
})

test('of two chats that have clips of one film made again, the second waits for the first', async () => {
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { fs: asDesktopFs(fs) })
  onTestFinished(() => void vi.unstubAllGlobals())
  const shots = { s1: shot('s1'), s2: shot('s2') }
  const manifest = {
    ...createManifest({ runId: 'shared', brief: DEFAULT_AUTO_BRIEF }),
    assets: { shots, lines: {}, sfx: {} },
  } as unknown as AutoVideoManifest
  const seen: string[] = []
  const ask = (shotId: string, signal = new AbortController().signal) =>
    runRework({
      projectPath: '/p',
      manifest,
      shotId,
      note: 'Mehr Dampf',
      io: { nextMsgId: () => 'm', pushMessage() {}, patchMessage() {} } as unknown as RunIo,
      ctl: { signal, setLabel() {}, setStatus() {} } as unknown as RunControl,
      async createDeps() {
        seen.push(`${shotId} begins`)
        return {} as AutoDeps
      },
    }).catch(() => seen.push(`${shotId} ends`))
  await Promise.all([ask('s1'), ask('s3', AbortSignal.abort()), ask('s2')])
  expect(seen).toEqual(['s3 ends', 's1 begins', 's1 ends', 's2 begins', 's2 ends'])
})
