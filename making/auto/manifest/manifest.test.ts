import { expect, test, vi } from 'vitest'
import type { Storyboard } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoVideoManifest, ShotAsset } from '../records'
import {
  closeRuns,
  createManifest,
  describeResume,
  findUnfinishedManifest,
  loadManifest,
  loadReferenceImage,
  manifestPath,
  reusableAssets,
  saveManifest,
  saveReferenceImage,
  shotsByMedium,
} from '.'
import { filesInMemory } from './testing'

const P = '/p'
const clip = (mediaId: string, path = `${P}/${mediaId}.mp4`): ShotAsset => ({
  mediaId,
  path,
  url: path,
  kind: 'video',
  durationS: 4,
  engineId: null,
})
const run = (runId: string, more: Partial<AutoVideoManifest> = {}): AutoVideoManifest => ({
  ...createManifest({ runId, brief: DEFAULT_AUTO_BRIEF }),
  ...more,
})

test('the unfinished run that was saved last is found, whatever else lies there', async () => {
  const { fs, files } = filesInMemory({ [`${manifestPath(P, 'broken')}`]: '{"version":' })
  files[manifestPath(P, 'later')] = JSON.stringify({ ...run('later'), version: 2 })
  const put = (manifest: AutoVideoManifest, updatedAt: string) => {
    files[manifestPath(P, manifest.runId)] = JSON.stringify({ ...manifest, updatedAt })
  }
  put(run('old'), '2026-01-01T00:00:00.000Z')
  put(run('newer'), '2026-01-02T00:00:00.000Z')
  put(run('ended', { phase: 'done' }), '2026-01-03T00:00:00.000Z')
  expect((await findUnfinishedManifest(fs, P))?.runId).toBe('newer')
  expect(await loadManifest(fs, P, 'later')).toBeNull()
  expect(await findUnfinishedManifest(null, P)).toBeNull()
})

test('of a film that was ordered three times, no earlier order is left to go on with', async () => {
  const { fs } = filesInMemory()
  const brief = { ...DEFAULT_AUTO_BRIEF, replaces: ['a'] }
  for (const one of [run('a'), run('b', { brief })]) await saveManifest(fs, P, one)
  await closeRuns(fs, P, ['b'])
  expect(await findUnfinishedManifest(fs, P)).toBeNull()
})

test.each([
  ['noted', '/filme/wale'],
  ['unknown', '/filme/wale'],
  ['noted', 'C:\\Filme\\wale'],
])('after its project was moved, a run finds what it has made (former place %s: %s)', async (place, old) => {
  const { fs, files } = filesInMemory()
  const now = '/filme/serie/wale'
  const made = (folder: string) => `${folder}/assets/media/a.mp4`
  const shots = { s1: clip('m1', made(old)) }
  await saveManifest(fs, old, run('r', { assets: { shots, lines: {}, sfx: {} } }))
  const { projectPath, ...saved } = JSON.parse(files[manifestPath(old, 'r')] as string)
  files[manifestPath(now, 'r')] = JSON.stringify({ ...saved, ...(place === 'noted' && { projectPath }) })
  files[made(now)] = ''
  const manifest = (await findUnfinishedManifest(fs, now))!
  expect((await reusableAssets(fs, manifest)).shots.s1).toMatchObject({ path: made(now), url: made(now) })
})

test('a clip leads to its run by its medium, when shots of two runs have one name', async () => {
  const { fs } = filesInMemory()
  const holding = (runId: string, mediaId: string) =>
    run(runId, { assets: { shots: { sc1_s1: clip(mediaId) }, lines: {}, sfx: {} } })
  await saveManifest(fs, P, holding('a', 'm1'))
  await saveManifest(fs, P, holding('b', 'm2'))
  const again = { ...holding('c', 'm4'), shotHistory: { sc1_s1: [{ ...clip('m3'), note: 'dunkler' }] } }
  await saveManifest(fs, P, again)
  const shots = await shotsByMedium(fs, P)
  expect(['m1', 'm2', 'm3', 'm4', 'foreign'].map((id) => shots.get(id)?.manifest.runId)).toEqual([
    'a',
    'b',
    'c',
    'c',
    undefined,
  ])
})

test('clips whose file is gone, and stills in place of clips, are made again', async () => {
  const { fs } = filesInMemory({ '/p/a.mp4': 'x', '/p/c.mp4': 'x' })
  const shots = { a: clip('a'), b: clip('b'), c: { ...clip('c'), substituted: true } }
  const kept = await reusableAssets(fs, run('r', { assets: { shots, lines: {}, sfx: {} } }))
  expect(Object.keys(kept.shots)).toEqual(['a'])
})

test('the offer to go on counts clips', () => {
  const storyboard = { scenes: [{ shots: Array(8).fill({}), narration: [] }] } as unknown as Storyboard
  const shots = { a: clip('a'), b: clip('b'), c: clip('c') }
  const manifest = run('r', { storyboard, assets: { shots, lines: {}, sfx: {} } })
  expect(describeResume(manifest)).toBe('Lauf fortsetzen (3 von 8 Clips fertig)')
  expect(describeResume(run('r'))).toBe('Angefangenen Lauf fortsetzen')
})

test.each([
  ['a b/c', 'a_b_c'],
  ['?!', '_'],
  ['', 'x'],
])('a picture called %j is kept as %s', async (name, file) => {
  const { fs } = filesInMemory()
  const saved = await saveReferenceImage(fs, P, 'r', name, { base64: btoa('bild'), mimeType: 'image/png' })
  expect(saved?.path).toBe(`/p/assets/media/autovideo/r/refs/${file}.png`)
  expect(await loadReferenceImage(fs, saved!.path)).toMatchObject({
    base64: btoa('bild'),
    mimeType: 'image/png',
  })
})

test.each([
  ['image/svg+xml', 'svg'],
  ['image/jpeg; q=1', 'jpeg'],
  ['image/png/../../../../../film', 'png'],
])('a service that calls its picture %j chooses no other place for it', async (mimeType, extension) => {
  const { fs } = filesInMemory()
  const saved = await saveReferenceImage(fs, P, 'r', 'a', { base64: btoa('bild'), mimeType })
  expect(saved?.path).toBe(`/p/assets/media/autovideo/r/refs/a.${extension}`)
})

test('a picture that is drawn again has an address of its own', async () => {
  const { fs } = filesInMemory()
  const draw = () => saveReferenceImage(fs, P, 'r', 'mia__sheet', { base64: btoa('bild') })
  const paths = [await draw(), await draw(), await draw()].map((saved) => saved!.path.split('/').at(-1))
  expect(paths).toEqual(['mia__sheet.png', 'mia__sheet_2.png', 'mia__sheet_3.png'])
})

test('what a full disk has not taken is known until it can be written', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { fs, files } = filesInMemory()
  await saveManifest(fs, P, run('full'))
  const full = { ...fs, writeFile: () => Promise.reject(new Error('ENOSPC')) }
  const clipOrders = { sc1_s1: { engineId: 'gen4.5', job: { id: 'paid' }, seed: 1 } }
  expect(await saveManifest(full, P, run('full', { clipOrders }))).toBe(false)
  expect((await findUnfinishedManifest(fs, P))?.clipOrders).toEqual(clipOrders)
  await saveManifest(fs, P, run('full', { phase: 'done' }))
  expect(await findUnfinishedManifest(fs, P)).toBeNull()
  expect(JSON.parse(String(files[manifestPath(P, 'full')]))).toMatchObject({ phase: 'done' })
})
