/*
 * Exercises import, update, removal, resolving and relinking of media against real files. Each
 * test gets a new project and a folder of sources beside the projects root. Where the contents
 * matter, media are made with FFmpeg; elsewhere a short text in the file is enough. Several
 * checksums are compared with what `sha256sum` says, so both programs must be on the search path.
 * Failures of the disk are played by replacing methods of `fs`, and results are read back from the
 * index and the folders.
 */
import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import fs, { access, mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AssetIndex } from '@/common/project'
import { connectAssetIndex, ffmpegHandler, proxyGenerator } from '@/host/media'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { COMPUTER } from '../disk/computer'
import { createProject } from '../shelf/createProject'
import { sweepPendingDeletes } from '../shelf/deleteProject'
import { resolveAssetDest } from './assetDest'
import { calculateChecksum, placeFile } from './assetFile'
import {
  changeIndex,
  importAsset,
  listAssets,
  loadIndex,
  removeAsset,
  resolveAssetPath,
  updateAsset,
} from './assetRegistry'
import { importBuiltInSound } from './builtInSounds'
import { relinkMedium } from './relinkMedium'
import { assetsOfFile } from './sameFile'

const place = givenProjectsRoot()
const run = promisify(execFile)
const SEARCH_PATH = process.env.PATH

let project: string
let outside: string
beforeEach(async () => {
  const created = await createProject('Film')
  if (!created.success) throw new Error(created.error)
  project = created.projectPath
  // From a project folder this is `../../Quellen`. `mkdir` fails when the folder exists, so the
  // projects root has to be new for each test.
  outside = join(place.root, '../Quellen')
  await mkdir(outside)
})

/**
 * Without `content` a file holds its own name: two names give two different checksums, and a copy
 * can be recognised by its text. A second call with the same name overwrites the file.
 */
const source = async (name: string, content: string | Buffer = name) => {
  await writeFile(join(outside, name), content)
  return join(outside, name)
}
const imported = async (...args: Parameters<typeof importAsset>) => {
  const answer = await importAsset(...args)
  if (!answer.success) throw new Error(answer.error)
  return answer.metadata
}
const stored = () => readdir(join(project, 'assets/media/audio'))

test('an imported video keeps its bytes, its ending and its facts', async () => {
  await ffmpegHandler.initialize()
  const file = join(outside, 'Clip.MP4')
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=320x240:rate=25:duration=1']
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=1']
  await run('ffmpeg', [...picture, ...sound, '-c:v', 'libx264', '-c:a', 'aac', '-shortest', file])
  // The 99 frames per second handed in contradict the film, and the measured 25 has to win.
  const record = await imported(project, file, 'copy', { fps: 99 })
  expect(record).toMatchObject({
    local_path: `assets/media/video/${record.uuid}.MP4`,
    checksum: (await run('sha256sum', [file])).stdout.slice(0, 64),
    storage: 'internal',
    resolution: '320x240',
    fps: 25,
    codec: 'h264',
    audio_codec: 'aac',
  })
  expect(await loadIndex(project)).toEqual({ version: '1.0.0', assets: { [record.uuid]: record } })
})

test('a file is known as what it was imported as, until it changes or its copy is gone', async () => {
  const file = await source('Ton.wav', 'first')
  const first = await imported(project, file)
  expect(await assetsOfFile(project, file)).toEqual([first.uuid])
  expect(await assetsOfFile(project, await source('Kopie.wav', 'first'))).toEqual([])
  // `first` and `other` are both five bytes long, so the size gives nothing away.
  await source('Ton.wav', 'other')
  expect(await assetsOfFile(project, file)).toEqual([])
  const second = await imported(project, file)
  // The same bytes written anew are the same file.
  await source('Ton.wav', 'first')
  expect(await assetsOfFile(project, file)).toEqual([first.uuid])
  await source('Ton.wav', 'other')
  // The source matches the second record again, so its missing copy is the sole reason for an
  // empty answer.
  await fs.rm(join(project, second.local_path!))
  expect(await assetsOfFile(project, file)).toEqual([])
})

test('a second card is another one, though place, name, size and dates of its film are the same', async () => {
  const file = await source('C0001.wav', 'one')
  const { uuid } = await imported(project, file)
  // Dated a minute ahead, the import is later than the rewriting of the file below, so that date
  // does not betray the change. `one` and `two` have the same length too, which leaves the bytes
  // to tell.
  const later = { imported_at: new Date(Date.now() + 60_000).toISOString() }
  await updateAsset(project, uuid, later)
  expect(await assetsOfFile(project, file)).toEqual([uuid])
  await source('C0001.wav', 'two')
  expect(await assetsOfFile(project, file)).toEqual([])
})

test('a project folder that refuses a file makes it no damaged one', async () => {
  await ffmpegHandler.initialize()
  const sound = join(outside, 'Ton.aiff')
  await run('ffmpeg', ['-f', 'lavfi', '-i', 'sine=duration=1', sound])
  await fs.rm(join(project, 'assets/media/audio'), { recursive: true })
  // An empty file where the folder should be makes writing fail, while the sound itself can be
  // read. The answer must not blame the source, as `unreadable` would.
  await writeFile(join(project, 'assets/media/audio'), '')
  const answer = await importAsset(project, sound)
  expect(answer).toMatchObject({ success: false, error: expect.not.stringContaining('beschädigt') })
  expect(answer).not.toHaveProperty('unreadable')
})

// The second disk has 2 ** 19 free blocks of 4096 bytes, which is 2 GiB for a film of 4 GiB. The
// first gives a type and no free space, so its refusal has to come from the type.
test.each([
  ['a stick can not hold', { type: 0x4d44 }, '4 GB'],
  ['a disk has no room for', { bavail: 2 ** 19, bsize: 4096 }, 'zu wenig Platz'],
])('a film that %s is refused before it is copied', async (_, disk, reason) => {
  const film = await source('Film.mp4')
  // Stretches the eight bytes to 4 GiB without the test having to write them.
  await fs.truncate(film, 2 ** 32)
  const statfs = vi.spyOn(fs, 'statfs').mockResolvedValue(disk as never)
  onTestFinished(() => statfs.mockRestore())
  const answer = await importAsset(project, film)
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining(reason) })
})

test('a card of films leaves two of the four file threads to everybody else', async () => {
  const film = await source('C0001.wav', Buffer.alloc(2 ** 24))
  const places = Array.from({ length: 8 }, (_, i) => placeFile(project, film, `${i}.wav`, 'audio', 'copy'))
  let isOver = false
  // `finally` ends the loop below after a failure too, and `await all` then throws it.
  const all = Promise.all(places).finally(() => {
    isOver = true
  })
  let most = 0
  // Each look at the folder counts the unfinished files, which have `.part-` in their names. The
  // highest count seen is what must not pass two.
  while (!isOver) most = Math.max(most, (await stored()).filter((name) => name.includes('.part-')).length)
  await all
  expect(most).toBeLessThanOrEqual(2)
  expect(await stored()).toHaveLength(8)
})

test('what no project can take changes nothing', async () => {
  expect(await importAsset(project, await source('photo.xyz'))).toEqual({
    success: false,
    error: 'Unbekannter Dateityp',
    unreadable: true,
  })
  expect(await importAsset(project, join(outside, 'weg.wav'))).toMatchObject({ success: false })
  expect((await loadIndex(project)).assets).toEqual({})
})

test('without FFmpeg no film is called damaged, and it counts as soon as it is there', async () => {
  const film = await source('film.mp4')
  vi.stubEnv('PATH', '')
  await ffmpegHandler.initialize()
  expect(await importAsset(project, film)).toMatchObject({
    success: false,
    unreadable: true,
    error: expect.stringContaining('FFmpeg fehlt'),
  })
  expect(await stored()).toEqual([])
  vi.stubEnv('PATH', SEARCH_PATH)
  // `initialize` is not called again here: the import has to find FFmpeg by itself once the search
  // path is back.
  expect(await importAsset(project, film)).toMatchObject({ success: true })
})

test('forty imports and changes at once all stay in the index', async () => {
  const files = await Promise.all(Array.from({ length: 40 }, (_, n) => source(`ton${n}.wav`)))
  // Each import is followed by its own update while others are still on their way, which makes at
  // least eighty overlapping changes. If one wrote an index that it had read before another's
  // write, that other record would be gone.
  const records = await Promise.all(
    files.map(async (file) => {
      const record = await imported(project, file)
      await updateAsset(project, record.uuid, { proxy_status: 'pending' })
      return record
    }),
  )
  const { assets } = await loadIndex(project)
  expect(Object.keys(assets)).toHaveLength(40)
  for (const { uuid, original_path } of records) {
    const { stdout } = await run('sha256sum', [original_path])
    expect(assets[uuid]).toMatchObject({ checksum: stdout.slice(0, 64), proxy_status: 'pending' })
  }
}, 300_000)

test('changes that come together are written together, without one that fails', async () => {
  // The spy lets the calls through and counts them: an index is written by one rename onto
  // `index.json`.
  const writes = vi.spyOn(fs, 'rename')
  const note = (key: string) => changeIndex(project, (index) => Object.assign(index, { [key]: true }) && key)
  const broken = changeIndex(project, (index) => {
    Object.assign(index, { broken: true })
    throw new Error('no')
  })
  // All four wait in one list. `a` runs, `broken` alters the index and throws, then `a`, `b` and
  // `c` run on a fresh index before the one write. So the change of `a` runs twice and is answered
  // once.
  const answers = await Promise.allSettled([note('a'), broken, note('b'), note('c')])
  expect(answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : null))).toEqual([
    ...['a', null, 'b', 'c'],
  ])
  expect(writes.mock.calls.filter(([, target]) => String(target).endsWith('index.json'))).toHaveLength(1)
  const index = await loadIndex(project)
  expect(index).toMatchObject({ a: true, b: true, c: true })
  expect(index).not.toHaveProperty('broken')
})

test('a damaged index is kept aside and its records come back from the backup', async () => {
  const first = await imported(project, await source('a.wav'))
  await imported(project, await source('b.wav'))
  const index = join(project, 'assets/index.json')
  // The backup is one write behind: it dates from before `b.wav` came in and names the first
  // record alone. That is why the second is gone from here on.
  await writeFile(index, '{"version":"1.0.0","assets":{"x')
  expect(Object.keys((await loadIndex(project)).assets)).toEqual([first.uuid])
  // The next change builds on the backup and writes a whole index, while the broken text has to
  // survive under a name with `damaged` in it.
  const third = await imported(project, await source('c.wav'))
  expect(Object.keys((await loadIndex(project)).assets)).toEqual([first.uuid, third.uuid])
  const aside = (await readdir(join(project, 'assets'))).find((name) => name.includes('damaged'))
  expect(await readFile(join(project, 'assets', aside!), 'utf8')).toBe('{"version":"1.0.0","assets":{"x')
})

test('an index that cannot be read for a moment loses nothing', async () => {
  const first = await imported(project, await source('a.wav'))
  const second = await source('b.wav')
  const busy = Object.assign(new Error('too many open files'), { code: 'EMFILE' })
  // Reading fails for a reason that says nothing about damage. Taking the backup or an empty index
  // here and writing it back would lose the first record.
  const reading = vi.spyOn(fs, 'readFile').mockRejectedValue(busy)
  expect(await importAsset(project, second)).toMatchObject({ success: false })
  reading.mockRestore()
  expect(Object.keys((await loadIndex(project)).assets)).toEqual([first.uuid])
})

test('what an import has copied goes when its program was killed before there was a record', async () => {
  const first = await imported(project, await source('a.wav'))
  const [lost, running] = [randomUUID(), randomUUID()]
  // Each marker names uuid, process and computer. The first process no longer runs; the second is
  // the parent of this one and alive, so its copy has to be left alone.
  for (const [uuid, pid] of [
    [lost, 2 ** 22 + 1],
    [running, process.ppid],
  ]) {
    await writeFile(join(project, `assets/media/audio/${uuid}.wav`), 'x')
    await writeFile(join(project, `assets/${uuid}.${pid}.${COMPUTER}.importing`), '')
  }
  await writeFile(join(project, 'assets/media/audio/von Hand.wav'), 'x')
  // Half of a medium that was being gathered: its record still names the place where it was.
  const gathered = await imported(project, await source('b.wav'), 'link')
  const former = `${gathered.uuid}.wav`
  await writeFile(join(project, 'assets/media/audio', former), 'x')
  await writeFile(join(project, `assets/media/audio/${gathered.uuid}_7.wav`), 'x')
  // The marker names the file with `_7`, so that one goes. The file named by the uuid alone stays,
  // though no record points to it.
  await writeFile(join(project, `assets/${gathered.uuid}_7.${2 ** 22 + 1}.${COMPUTER}.importing`), '')
  await sweepPendingDeletes()
  const kept = [`${first.uuid}.wav`, `${running}.wav`, 'von Hand.wav', former]
  expect((await stored()).sort()).toEqual(kept.sort())
})

test('a moved file leaves its place only when the project has it', async () => {
  const file = await source('a.wav')
  const record = await imported(project, file, 'move')
  await expect(access(file)).rejects.toThrow()
  expect(await readFile(join(project, record.local_path!), 'utf8')).toBe('a.wav')

  const second = await source('b.wav')
  // Where the disk allows it, a move makes a second name with `link`, and what breaks is the
  // writing of the index. The source is removed in `finish`, which has to come after the record.
  vi.spyOn(fs, 'rename').mockRejectedValue(new Error('disk full'))
  expect(await importAsset(project, second, 'move')).toMatchObject({ success: false })
  expect(await readFile(second, 'utf8')).toBe('b.wav')
})

test('links copy nothing, and count as inside only below the assets folder', async () => {
  const inside = join(project, 'assets/media/audio/glocke.wav')
  await writeFile(inside, 'x')
  // `assets_old` begins with the same letters as `assets`, so a bare comparison of prefixes would
  // count it as inside.
  await mkdir(join(project, 'assets_old'))
  await writeFile(join(project, 'assets_old/alt.wav'), 'x')
  expect(await imported(project, inside, 'link')).toMatchObject({
    storage: 'internal',
    local_path: 'assets/media/audio/glocke.wav',
  })
  for (const path of [join(project, 'assets_old/alt.wav'), await source('a.wav')])
    expect(await imported(project, path, 'link')).toMatchObject({
      storage: 'external',
      local_path: null,
      checksum: null,
    })
  expect(await stored()).toEqual(['glocke.wav'])
})

test('a sound that is used twice is copied once and goes with its last record', async () => {
  await source('glocke.wav')
  const copy = join(project, 'assets/media/audio/sfx_glocke.wav')
  // Stands for a copy that broke off: it has the right name and the wrong bytes, so being there is
  // not enough to be kept.
  await writeFile(copy, 'cut off')
  const first = await importBuiltInSound(project, 'glocke.wav', outside)
  expect(await readFile(copy, 'utf8')).toBe('glocke.wav')
  const second = await importBuiltInSound(project, '../Quellen/glocke.wav', outside)
  if (!first.success || !second.success) throw new Error('not imported')
  expect(await stored()).toEqual(['sfx_glocke.wav'])
  // The second record still names the copy, so `isShared` keeps it until that one goes too.
  await removeAsset(project, first.uuid!, true)
  expect(await stored()).toEqual(['sfx_glocke.wav'])
  await removeAsset(project, second.uuid!, true)
  expect(await stored()).toEqual([])
})

test('another file in the place of an asset has its own checksum, and nothing that was made of the old one', async () => {
  const record = await imported(project, await source('a.wav'))
  const wave = join(project, 'cache/waveforms', `${record.uuid}.json`)
  const analysis = join(project, 'analysis', record.uuid)
  await mkdir(analysis, { recursive: true })
  // Names of this form count as readings of a medium. The first update replaces the imported file,
  // the second replaces a reading, and the second alone leaves a removed record behind.
  const [first, second] = ['a_asm1a2b3c4.mp4', 'a_asm1a2b3c5.mp4'].map((name) => `assets/media/audio/${name}`)
  for (const file of [first!, second!]) {
    await writeFile(join(project, file), 'converted')
    await mkdir(join(wave, '..'), { recursive: true })
    await writeFile(wave, '{}')
    await updateAsset(project, record.uuid, { local_path: file })
    await expect(access(wave)).rejects.toThrow()
  }
  // It shows the same film, which was looked at for hours.
  await access(analysis)
  // The size of 9 is the length of `converted`. Size and checksum belong to the second reading,
  // while the source stays the one that was imported.
  const { stdout } = await run('sha256sum', [join(project, second!)])
  expect((await loadIndex(project)).assets[record.uuid]).toMatchObject({
    checksum: stdout.slice(0, 64),
    size: 9,
    original_path: record.original_path,
  })
  // A film may be made of its first reading: that goes with the media that were removed, and alone.
  const { assets } = await loadIndex(project)
  const removed = Object.values(assets).filter((asset) => asset.removed)
  expect(removed.map(({ local_path }) => local_path)).toEqual([first])
  for (const { uuid } of removed) await removeAsset(project, uuid, true)
  expect((await stored()).sort()).toEqual([basename(record.local_path!), basename(second!)].sort())
})

test('removing deletes all files of an asset, but none outside of the project', async () => {
  const record = await imported(project, await source('a.wav'))
  await mkdir(join(project, 'cache/thumbnails', record.uuid))
  const foreign = await source('fremd.jpg')
  // By its spelling the display path below lies in the assets folder, yet it ends outside: a
  // comparison of names alone would let the foreign picture be deleted.
  await symlink(outside, join(project, 'assets/verweis'))
  const behindLink = await imported(project, await source('b.wav'))
  await updateAsset(project, behindLink.uuid, { display_path: 'assets/verweis/fremd.jpg' })
  await removeAsset(project, behindLink.uuid, true)
  await updateAsset(project, record.uuid, { display_path: '../../Quellen/fremd.jpg' })
  await removeAsset(project, record.uuid, true)
  expect(await stored()).toEqual([])
  expect(await readdir(join(project, 'cache/thumbnails'))).toEqual([])
  expect(await readFile(foreign, 'utf8')).toBe('fremd.jpg')
  const linked = await imported(project, await source('c.wav'), 'link')
  await updateAsset(project, linked.uuid, { proxy_available: true, proxy_path: 'assets/proxies/c.mp4' })
  const made = ['assets/proxies/c.mp4', `.cache/conformed/${linked.uuid}.wav`]
  await mkdir(join(project, '.cache/conformed'), { recursive: true })
  for (const path of made) await writeFile(join(project, path), 'x')
  await removeAsset(project, linked.uuid, true)
  expect(
    made.filter((path) => existsSync(join(project, path))),
    'only its source stays',
  ).toEqual([])
  expect(existsSync(linked.original_path!)).toBe(true)
  // A plain object answers to this key with its prototype, which `lookUp` must not take for a
  // record.
  expect(await removeAsset(project, '__proto__')).toEqual({ success: false, error: 'Asset nicht gefunden' })
})

test('a missing original is told as offline, its proxy still plays', async () => {
  const file = await source('a.wav')
  const { uuid } = await imported(project, file, 'link')
  expect(await resolveAssetPath(project, uuid)).toMatchObject({ success: true, path: file })
  // The source is now said to lie where there is no file, while a proxy exists. Without `useProxy`
  // the answer is still offline: the proxy has to be asked for.
  await updateAsset(project, uuid, {
    original_path: '/weg.wav',
    proxy_available: true,
    proxy_path: 'assets/proxies/a.mp4',
  })
  await writeFile(join(project, 'assets/proxies/a.mp4'), 'x')
  expect(await resolveAssetPath(project, uuid)).toMatchObject({ success: false, offline: true })
  expect(await resolveAssetPath(project, uuid, true)).toMatchObject({ isProxy: true })
})

test('light copies that somebody has deleted to get room are none', async () => {
  const file = await source('a.wav')
  const { uuid } = await imported(project, file, 'link')
  // The test does not write this file: the record claims a proxy that the disk doesn't have.
  await updateAsset(project, uuid, { proxy_available: true, proxy_path: 'assets/proxies/a.mp4' })
  expect(await resolveAssetPath(project, uuid, true)).toMatchObject({ path: file, isProxy: false })
  const { assets } = await listAssets(project, { proxyAvailable: false })
  expect(assets[uuid]).toMatchObject({ proxy_available: false, proxy_path: null, proxy_status: 'pending' })
})

test('a medium that gets another file loses what was made of the old one, the same file elsewhere keeps it', async () => {
  const tone = async (name: string, seconds: number) => {
    const file = join(outside, name)
    await run('ffmpeg', ['-f', 'lavfi', '-i', `sine=duration=${seconds}`, file])
    return file
  }
  const record = await imported(project, await tone('a.wav', 1))
  const { uuid } = record
  const made = join(project, `cache/waveforms/${uuid}.json`)
  const proxy = join(project, `assets/proxies/${uuid}_720p30.mp4`)
  await updateAsset(project, uuid, {
    proxy_available: true,
    proxy_path: `assets/proxies/${uuid}_720p30.mp4`,
  })
  const analysis = join(project, `analysis/${uuid}/vdm2.json`)
  await mkdir(dirname(analysis), { recursive: true })
  const all = [made, proxy, analysis]
  for (const file of all) await writeFile(file, 'x')
  // `isSame` says that the file holds the same medium, `wasOther` that another one may have lain
  // in its place meanwhile.
  const relinked = async (file: string, isSame: boolean, wasOther = false) => {
    const answer = await relinkMedium(project, uuid, file, isSame, wasOther)
    if (!answer.success) throw new Error(answer.error)
    return answer.metadata
  }
  const copy = join(outside, 'Kopie.wav')
  await writeFile(copy, await readFile(join(outside, 'a.wav')))
  expect(await relinked(copy, true)).toMatchObject({
    original_path: copy,
    storage: 'external',
    local_path: null,
    filename: 'a.wav',
    proxy_available: true,
  })
  expect(all.map((file) => existsSync(file))).toEqual([true, true, true])
  // It may show the film of another card that lay there meanwhile.
  await relinked(copy, true, true)
  expect(all.map((file) => existsSync(file))).toEqual([false, true, true])
  const other = await relinked(await tone('b.wav', 2), false)
  expect(other).toMatchObject({ duration: 2, proxy_available: false, proxy_path: null })
  expect(all.map((file) => existsSync(file))).toEqual([false, false, false])
  const newMix = join(outside, 'Neuer Mix.wav')
  // Same length as `b.wav`, with the bytes from 1000 on overwritten. The start is left as it is,
  // so it still reads as a sound, and the size can't tell the two apart.
  await writeFile(newMix, (await readFile(join(outside, 'b.wav'))).fill(7, 1000))
  const checksums = [other, await relinked(newMix, false)].map(({ checksum }) => checksum)
  expect(checksums).toEqual([null, await calculateChecksum(newMix)])
  // Back to the first sound: its analysis, which was out of sight while other files were in place,
  // is there again. Waveform and proxy would have to be made anew.
  await relinked(copy, false)
  expect(all.map((file) => existsSync(file))).toEqual([false, false, true])
  expect(await relinkMedium(project, uuid, await source('Bild.png'), false)).toMatchObject({ success: false })
})

test('a light copy of a former file does not become that of the medium', async () => {
  await ffmpegHandler.initialize()
  connectAssetIndex({ loadIndex, updateAsset })
  const film = async (name: string, size: string) => {
    const file = join(outside, name)
    await run('ffmpeg', [
      '-f',
      'lavfi',
      '-i',
      `testsrc2=size=${size}:duration=20`,
      '-preset',
      'ultrafast',
      file,
    ])
    return file
  }
  // Twenty seconds in 1280x720 are meant to keep the first job busy until the relink has come in
  // between.
  const [wide, small] = [await film('wide.mp4', '1280x720'), await film('small.mp4', '320x180')]
  const { uuid } = await imported(project, wide)
  proxyGenerator.addToQueue(project, uuid, wide)
  await new Promise((begun) => proxyGenerator.once('job-started', begun))
  await relinkMedium(project, uuid, small, false)
  const next = await imported(project, small)
  // A second job serves as the clock: once it is completed, the first has had time to write its
  // result, and the record must still have none.
  proxyGenerator.addToQueue(project, next.uuid, small)
  await new Promise((made) => proxyGenerator.once('job-completed', made))
  expect((await loadIndex(project)).assets[uuid]).toMatchObject({ proxy_available: false, proxy_path: null })
})

test('lists are narrowed by what is asked for', async () => {
  const record = { uuid: 'a', type: 'video', storage: 'internal', proxy_available: false }
  // `c` has no `proxy_available`. It is listed without a filter, but `false` asks for that very
  // value, which is why the last list lacks it.
  const assets = { a: record, b: { ...record, type: 'audio' }, c: { type: 'video', storage: 'internal' } }
  await writeFile(join(project, 'assets/index.json'), JSON.stringify({ assets } as unknown as AssetIndex))
  const keys = async (filter?: object) => Object.keys((await listAssets(project, filter)).assets)
  expect(await keys()).toEqual(['a', 'b', 'c'])
  expect(await keys({ type: 'video' })).toEqual(['a', 'c'])
  expect(await keys({ proxyAvailable: false })).toEqual(['a', 'b'])
})

// Paths are resolved before they are compared, so `..` leads out and is refused. Capitals matter
// on Linux and not on Windows, where backslashes become slashes but the spelling is kept. A named
// project comes before the open one, which is `/p` in each row.
test.each([
  ['/p/assets/media/a.mp4', null, 'linux', { target: '/p/assets/media/a.mp4' }],
  ['/p/assets', null, 'linux', { error: expect.any(String), outside: '/p/assets' }],
  ['/p/assets/../project.json', null, 'linux', { error: expect.any(String), outside: '/p/project.json' }],
  ['/P/assets/a.mp4', null, 'linux', { error: expect.any(String), outside: '/P/assets/a.mp4' }],
  ['c:\\p\\Assets\\a.mp4', 'C:\\P', 'win32', { target: 'c:/p/Assets/a.mp4' }],
  ['/q/assets/a.mp4', '/q', 'linux', { target: '/q/assets/a.mp4' }],
] as const)('a download to %s', (wanted, named, platform, dest) => {
  expect(resolveAssetDest(wanted, named, '/p', platform)).toEqual(dest)
})

test('a download needs a project', () => {
  // Three blanks count as no name, and then there is no open project to fall back on. The wanted
  // path is not looked at.
  expect(resolveAssetDest('/p/assets/a.mp4', '   ', null)).toEqual({ error: 'No project is open' })
})
