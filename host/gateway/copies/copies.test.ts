/*
 * Runs uploadCopyOf on small generated films and checks which file comes back, how large it is and
 * what is left in the copies folder. The films go through the real encoder, so sizes are checked
 * as ranges and not to the byte. All tests share one media folder and one copies folder, so copies
 * made by an earlier test are still there for the later ones.
 */
import { copyFile, mkdir, readdir, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { removeUnused } from '../unused'
import { uploadCopyOf } from '.'
import { copiesFolder } from './store'

const media = prepareTestMedia()
beforeAll(() => void vi.stubEnv('ZRQ_USER_DATA', media.path('user-data')))

const MOST = 100_000
const copyOf = (inputPath: string, signal = new AbortController().signal) => {
  const progress = vi.fn()
  return { progress, made: uploadCopyOf({ inputPath, targetBytes: MOST }, { progress, signal }) }
}
/**
 * The noise compresses badly, which pushes six seconds of a tiny picture over the limit. The seed
 * decides the bytes: the same seed stands for the same film, another seed for one that looks alike
 * but needs its own copy.
 */
const film = (name: string, seed: number) =>
  media.make(
    name,
    ...[
      '-f',
      'lavfi',
      '-i',
      'testsrc2=size=320x240:rate=16:duration=6',
      '-f',
      'lavfi',
      '-i',
      'sine=duration=6',
    ],
    ...['-vf', `noise=alls=60:allf=t:all_seed=${seed}`, '-preset', 'ultrafast', '-shortest'],
  )

test('a video is made small once, whoever asks, and under any name', async () => {
  const path = await film('a.mp4', 1)
  // Both calls start before either is awaited, so they reach the same copy path and have to end in
  // one shared result.
  const [first, second] = [copyOf(path), copyOf(path)]
  const copy = await first.made
  expect(await second.made).toEqual(copy)
  expect(copy).toMatchObject({ isCopy: true })
  // The encoder looks at two seconds at once, which is much of so short a film.
  expect(copy.size).toBeLessThan(MOST * 1.2)
  expect(await media.ask(copy.path, '-show_entries', 'stream=codec_name')).toBe('h264\naac')
  const shown = await uploadCopyOf(
    { inputPath: path, targetBytes: MOST, isShown: true },
    { progress() {}, signal: new AbortController().signal },
  )
  const rateOf = (file: string) =>
    media.ask(file, '-select_streams', 'v', '-show_entries', 'stream=r_frame_rate')
  // The source has 16 pictures a second. Only the shown copy keeps that rate, and its file name
  // carries "fine", so the two kinds never replace each other.
  expect([await rateOf(copy.path), await rateOf(shown.path)]).toEqual(['24/1', '16/1'])
  const moved = media.path('b.mp4')
  await copyFile(path, moved)
  // The same bytes under another name give the same fingerprint, so the kept copy is found and no
  // encoding reports progress.
  const again = copyOf(moved)
  expect(await again.made).toEqual(copy)
  expect(again.progress).not.toHaveBeenCalled()
  expect((await copyOf(await film('c.mp4', 2)).made).path).not.toBe(copy.path)
  const small = media.path('small.mp4')
  await writeFile(small, 'x')
  expect(await copyOf(small).made).toEqual({ path: small, size: 1, isCopy: false })
})

test('a film that shall be changed is sent as good as the service takes it, with half of too many pictures', async () => {
  const inputPath = await media.make(
    'street.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=50:duration=2', '-vf', 'noise=alls=40:allf=t'],
  )
  const watch = { progress() {}, signal: new AbortController().signal }
  const targetBytes = 800_000
  // 50 / 30 rounds up to a step of 2, so every second picture stays: 25 a second.
  const sent = await uploadCopyOf({ inputPath, targetBytes, isShown: true, mostFps: 30 }, watch)
  // The encoder is told to aim at 97% of the target at most, here 776,000 bytes; anything from
  // just over 680,000 to 800,000 passes.
  expect(sent.size / targetBytes).toBeGreaterThan(0.85)
  expect(sent.size / targetBytes).toBeLessThanOrEqual(1)
  const facts = ['-select_streams', 'v', '-show_entries', 'stream=width,height,r_frame_rate']
  expect(await media.ask(sent.path, ...facts)).toBe('640,360,25/1')
  const again = { inputPath: sent.path, targetBytes, isShown: true, mostFps: 30 }
  // What was sent fits the size, and 25 / 30 gives a step of 1, so it stands for itself and isn't
  // encoded a second time.
  expect(await uploadCopyOf(again, watch)).toMatchObject({ path: sent.path, isCopy: false })
})

test('what would only fit as a blur is refused before the work', async () => {
  const inputPath = await film('d.mp4', 3)
  const order = { inputPath, targetBytes: MOST / 2, isShown: true }
  const made = uploadCopyOf(order, { progress() {}, signal: new AbortController().signal })
  await expect(made).rejects.toThrow(/Bitte verwende ein kürzeres/)
})

test('a copy that nobody waits for any more leaves nothing; a video that can not be read says so', async () => {
  // Earlier tests left their copies here, so the folder is compared with this list and not with an
  // empty one.
  const before = await readdir(copiesFolder())
  const stop = new AbortController()
  const { made } = copyOf(await film('d.mp4', 3), stop.signal)
  setTimeout(() => stop.abort(new Error('stopped')), 100)
  await expect(made).rejects.toThrow('stopped')
  // The caller is rejected as soon as it stops waiting, while the half-written file may take a
  // moment longer to go, hence the polling.
  await expect.poll(() => readdir(copiesFolder())).toEqual(before)
  const broken = media.path('broken.mp4')
  // One byte over the limit: a smaller file would be handed back as it is, without anybody trying
  // to read it as a video.
  await writeFile(broken, Buffer.alloc(MOST + 1))
  await expect(copyOf(broken).made).rejects.toThrow('„broken.mp4“ lässt sich nicht lesen')
})

test('copies that nobody has used for a week go', async () => {
  await mkdir(copiesFolder(), { recursive: true })
  // The two ages lie just either side of the seven days, and they are set as modification times
  // because removeUnused goes by those.
  const day = (days: number) => new Date(Date.now() - days * 24 * 60 * 60 * 1000)
  for (const [name, at] of [
    ['old', day(7.1)],
    ['new', day(6.9)],
  ] as const) {
    await writeFile(join(copiesFolder(), name), 'x')
    await utimes(join(copiesFolder(), name), at, at)
  }
  await removeUnused(copiesFolder())
  const names = await readdir(copiesFolder())
  expect([names.includes('old'), names.includes('new')]).toEqual([false, true])
})
