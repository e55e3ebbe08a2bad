/*
 * Runs the generator with real FFmpeg on short films made on the spot and looks at the copies, the
 * asset index and the stored queue that come of it. beforeEach gives each test an empty project
 * folder and an index in memory, connected for the whole module, so the tests must run one after
 * another. Encoding and storing go on in the background, which is why the tests wait for events or
 * poll for files instead of looking at once.
 */
import { existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { AssetIndex, AssetRecord } from '@/common/project'
import { greyOf, prepareTestMedia } from '@/tests/fixtures/media'
import { connectAssetIndex } from './assetStore'
import { isCompleteCopy } from './encode'
import { ProxyGenerator } from './generator'
import { queueScrubCopies } from './scrubCopies'

const media = prepareTestMedia()
let index: AssetIndex
let project: string
let count = 0

beforeEach(async () => {
  index = { version: '1.0.0', assets: {} }
  // Both functions use the index of the running test, and updates change it in place, so tests
  // read results straight from it. An update for an asset without a record throws: a job that
  // should complete needs addAsset first.
  connectAssetIndex({
    loadIndex: async () => index,
    updateAsset: async (_, uuid, updates) => Object.assign(index.assets[uuid]!, updates),
  })
  project = media.path(`project-${++count}`)
  await mkdir(join(project, 'assets/proxies'), { recursive: true })
})

const addAsset = (uuid: string, facts: Partial<AssetRecord>) => {
  index.assets[uuid] = {
    uuid,
    type: 'video',
    proxy_available: false,
    proxy_path: null,
    ...facts,
  } as AssetRecord
}
/**
 * Tells how the next job ends. Called right after addToQueue it misses nothing, as the job starts
 * only once the calling code has yielded. A cancelled job sends neither event, so the answer then
 * comes from the one after it.
 */
const settled = (generator: ProxyGenerator) =>
  new Promise<string>((resolve) => {
    generator.once('job-completed', () => resolve('completed'))
    generator.once('job-failed', (job) => resolve(job.error!))
  })
/**
 * Two seconds at 30 pictures each, 60 in all, in ten-bit colour and four times the area of a
 * 1280x720 copy.
 */
const bigFilm = () =>
  media.make(
    'big.mkv',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=2560x1440:r=30:d=2',
    '-preset',
    'ultrafast',
    '-pix_fmt',
    'yuv420p10le',
  )

test.each([50, 120, 240])(
  'the copy of a film of %i fps shows what the film shows at each moment',
  async (fps) => {
    const uuid = `fast${fps}`
    // The edge between black and white moves right by one step for each picture, so its place
    // tells the picture's number. At 240 fps a step is 4 pixels, and the last picture has its edge
    // at 956, still within the width of 1000.
    const [step, width] = [960 / fps, 1000]
    const picture = `color=black:s=${width}x16:r=${fps}:d=1,geq=lum='if(gt(X,${step}*N),235,16)':cb=128:cr=128`
    const source = await media.make(`${uuid}.mkv`, '-f', 'lavfi', '-i', picture)
    addAsset(uuid, {})
    const generator = new ProxyGenerator()
    generator.addToQueue(project, uuid, source)
    expect(await settled(generator)).toBe('completed')
    const copy = join(project, `assets/proxies/${uuid}_720p30.mp4`)
    const raw = await media.decode(copy, '-vf', `scale=${width}:1,format=gray`, '-f', 'rawvideo')
    const shown = Array.from({ length: raw.length / width }, (_, frame) => {
      const edge = raw.subarray(frame * width, (frame + 1) * width).findIndex((grey) => grey > 128)
      return Math.round(edge / step)
    })
    // At 50 fps, picture 2 of the copy stands at 2/30 of a second, where the film shows its
    // picture 3, as 2 * 50 / 30 is 3.33.
    expect(shown).toEqual(Array.from({ length: 30 }, (_, frame) => Math.floor((frame * fps) / 30 + 0.01)))
  },
)

test('the copy of a film whose pictures come unsteadily has one for each moment of a film', async () => {
  // Drops pictures 20 to 40, so 39 of 60 are left with a gap in the middle.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=2', '-vf', "select='lt(n,20)+gt(n,40)'"]
  const source = await media.make('dark.mp4', ...picture, '-vsync', 'vfr')
  addAsset('dark', {})
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'dark', source)
  expect(await settled(generator)).toBe('completed')
  const copy = join(project, 'assets/proxies/dark_720p30.mp4')
  expect(await media.ask(copy, '-count_packets', '-show_entries', 'stream=nb_read_packets')).toBe('60')
})

test('a copy that nobody wants any more is given up, also after the next start', async () => {
  const source = await bigFilm()
  addAsset('unwanted', {})
  const generator = new ProxyGenerator()
  // Listening starts before the job does; the first progress shows that the encode is running when
  // it is cancelled.
  const started = new Promise((resolve) => generator.once('progress', resolve))
  const answer = generator.addToQueue(project, 'unwanted', source)
  if (!answer.success) throw new Error(answer.error)
  await started
  generator.cancel(answer.jobId)
  await expect.poll(() => readdir(join(project, 'assets/proxies'))).toEqual([])
  await expect.poll(() => existsSync(join(project, 'cache/proxy-queue.json'))).toBe(false)
  expect(await new ProxyGenerator().hydrateQueueFromDisk(project)).toMatchObject({ restored: 0 })
})

test('a copy has the size that somebody wants, although the usual one is already being made for later', async () => {
  const source = await bigFilm()
  addAsset('small', {})
  const generator = new ProxyGenerator()
  const started = new Promise((resolve) => generator.once('progress', resolve))
  generator.addToQueue(project, 'small', source, undefined, true)
  await started
  generator.addToQueue(project, 'small', source, '480p')
  // Names no profile and so takes over the 480p of the pending job instead of bringing back 720p.
  generator.addToQueue(project, 'small', source, undefined, true)
  expect(await settled(generator)).toBe('completed')
  expect(await readdir(join(project, 'assets/proxies'))).toEqual(['small_480p.mp4'])
})

test('a heavy film gets a copy that is light to seek in', async () => {
  const source = await bigFilm()
  addAsset('film', {})
  const generator = new ProxyGenerator()
  const progress: number[] = []
  generator.on('progress', (event) => progress.push(event.progress))

  const answer = generator.addToQueue(project, 'film', source)
  expect(generator.addToQueue(project, 'film', source)).toEqual({ ...answer, alreadyQueued: true })
  expect(await settled(generator)).toBe('completed')

  const copy = join(project, 'assets/proxies/film_720p30.mp4')
  // ffprobe prints the fields in its own order, so has_b_frames, the 0, comes before yuv420p.
  expect(
    await media.ask(
      copy,
      '-count_frames',
      '-show_entries',
      'stream=codec_name,width,height,pix_fmt,has_b_frames,r_frame_rate,nb_read_frames',
    ),
  ).toBe('h264,1280,720,0,yuv420p,30/1,60')
  const packets = await media.ask(copy, '-show_entries', 'packet=flags')
  // 60 pictures with a key frame every 15 make 4.
  expect(packets.match(/K/g)).toHaveLength(4)
  expect(progress.at(-1)).toBe(100)
  expect(index.assets.film).toMatchObject({
    proxy_available: true,
    proxy_path: 'assets/proxies/film_720p30.mp4',
    proxy_status: 'ready',
  })

  // The record got lost, the copy did not: it is found again.
  index.assets.film!.proxy_available = false
  generator.addToQueue(project, 'film', source)
  await settled(generator)
  expect(index.assets.film!.proxy_available).toBe(true)
  // The stored queue is rewritten only after 'job-completed', so the file may still be there for a
  // moment.
  await expect
    .poll(() => existsSync(join(project, 'cache/proxy-queue.json')), { timeout: 60_000 })
    .toBe(false)
}, 300_000)

test('a copy that was cut off goes on after the next start', async () => {
  const source = await bigFilm()
  addAsset('film', { width: 2560, height: 1440, original_path: source })
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'film', source)
  const queue = join(project, 'cache/proxy-queue.json')
  // addToQueue doesn't wait for the write; stopping earlier could leave nothing to restore.
  await expect
    .poll(() => readFile(queue, 'utf8').catch(() => ''), { timeout: 60_000 })
    .toContain('"status": "queued"')
  generator.stopAll()
  await writeFile(join(project, 'assets/proxies/film_720p30.partial.mp4'), 'half')

  const next = new ProxyGenerator()
  expect(await next.hydrateQueueFromDisk(project)).toEqual({ success: true, restored: 1 })
  expect(await next.queueMissingProxies(project)).toEqual({ success: true, queued: 0 })
  expect(await settled(next)).toBe('completed')
  expect(await readdir(join(project, 'assets/proxies'))).toEqual(['film_720p30.mp4'])
}, 300_000)

test('a copy that was once found whole is not looked through at each start', async () => {
  const source = await bigFilm()
  const [uuid, proxy_path] = ['film', 'assets/proxies/film_720p30.mp4']
  addAsset(uuid, {
    width: 3840,
    height: 2160,
    original_path: source,
    proxy_available: true,
    proxy_path,
  })
  // The source serves as its own copy: equally long, but with no size noted in the index yet, so
  // the first opening has to look through it and notes the size.
  await copyFile(source, join(project, proxy_path))
  const open = async () => {
    const generator = new ProxyGenerator()
    return generator.queueMissingProxies(project).finally(() => generator.stopAll())
  }
  expect(await open()).toMatchObject({ queued: 0 })
  // Whoever looks at it again now finds no film.
  await writeFile(join(project, proxy_path), Buffer.alloc(index.assets[uuid]!.proxy_size!))
  expect(await open()).toMatchObject({ queued: 0 })
  // Seven bytes differ from the noted size, so the copy is looked through, found incomplete and
  // queued.
  await writeFile(join(project, proxy_path), 'cut off')
  expect(await open()).toMatchObject({ queued: 1 })
})

test('a project that leaves takes its work along, and no folder comes back in its place', async () => {
  const source = await bigFilm()
  for (const uuid of ['film', 'next', 'other']) addAsset(uuid, {})
  const [there, other] = [`${project}-moved`, media.path('stays')]
  await mkdir(other, { recursive: true })
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'film', source)
  generator.addToQueue(project, 'next', source)
  generator.addToQueue(other, 'other', source)
  const queue = 'cache/proxy-queue.json'
  await expect
    .poll(() => readFile(join(project, queue), 'utf8').catch(() => ''), { timeout: 60_000 })
    .toContain('"next"')
  generator.forget(project)
  await rename(project, there)
  // forget ended or dropped both jobs of the project, so the first to complete is the one of the
  // other.
  await new Promise((done) => generator.once('job-completed', done))
  expect(index.assets.other!.proxy_available).toBe(true)
  expect(existsSync(project)).toBe(false)
  // The interrupted film is kept along with the one that was waiting.
  expect(JSON.parse(await readFile(join(there, queue), 'utf8'))).toHaveLength(2)
}, 300_000)

/** Some programs write the cover of a film before its tracks, so that it is the first stream. */
async function withCoverFirst(path: string): Promise<string> {
  const bytes = await readFile(path)
  // A box of an MP4 file starts with four bytes of length, then four of name, so it begins 4
  // before its name.
  const at = (bytes.indexOf('moov') as number) - 4
  const moov = bytes.subarray(at, at + bytes.readUInt32BE(at))
  const nameOf = (data: Buffer) => data.toString('latin1', 4, 8)
  const inner: Buffer[] = []
  // The boxes inside follow the 8 bytes of the header, each as long as its own first four bytes
  // say.
  for (let from = 8; from < moov.length; from += moov.readUInt32BE(from))
    inner.push(moov.subarray(from, from + moov.readUInt32BE(from)))
  // Puts udta, which holds the cover, before the tracks. Boxes not named here get -1 and go to the
  // front.
  const order = ['mvhd', 'udta', 'trak']
  inner.sort((a, b) => order.indexOf(nameOf(a)) - order.indexOf(nameOf(b)))
  // The same boxes in another order fill the same space, so positions of picture data elsewhere in
  // the file stay right.
  Buffer.concat(inner).copy(bytes, at + 8)
  await writeFile(path, bytes)
  return path
}

test('the copy of a film whose cover is its first stream shows the film', async () => {
  const cover = await media.make('cover.png', '-f', 'lavfi', '-i', 'color=red:s=64x64', '-frames:v', '1')
  const film = ['-f', 'lavfi', '-i', 'color=blue:s=320x180:r=30:d=1', '-i', cover, '-map', '0', '-map', '1']
  const source = await withCoverFirst(
    await media.make('covered.mp4', ...film, '-c:v:1', 'copy', '-disposition:v:1', 'attached_pic'),
  )
  // Makes sure that the cover really comes first, or the test would prove nothing.
  expect(await media.ask(source, '-show_entries', 'stream=width')).toMatch(/^64/)
  addAsset('film', {})
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'film', source)
  expect(await settled(generator)).toBe('completed')
  const copy = join(project, 'assets/proxies/film_720p30.mp4')
  expect(await media.ask(copy, '-count_frames', '-show_entries', 'stream=nb_read_frames')).toBe('30')
})

test('a medium that gets another file while its copy is made has a copy of that one', async () => {
  const film = (name: string, colour: string) =>
    media.make(name, '-f', 'lavfi', '-i', `color=${colour}:s=1280x720:r=30:d=4`, '-preset', 'ultrafast')
  const [first, second] = [await film('first.mp4', 'black'), await film('second.mp4', 'white')]
  addAsset('film', {})
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'film', first)
  // The first encode has begun, so the second request must break it off. Both copies would get the
  // same file name.
  await new Promise((resolve) => generator.once('job-started', resolve))
  expect(generator.addToQueue(project, 'film', second)).toMatchObject({ success: true })
  expect(await settled(generator)).toBe('completed')
  const copy = join(project, 'assets/proxies/film_720p30.mp4')
  expect((await greyOf(media, copy))[0]).toBeGreaterThan(200)
})

test('copies that only make scrubbing smoother wait for the others', async () => {
  const source = await bigFilm()
  const generator = new ProxyGenerator()
  generator.addToQueue(project, 'first', source)
  addAsset('wide', { width: 1280, height: 720, original_path: source })
  addAsset('small', { width: 640, height: 360, original_path: source })
  await queueScrubCopies(generator, project)
  generator.addToQueue(project, 'needed', source)
  // Whether 'first' still waits or already runs depends on timing, so it is left out. 'needed'
  // came last but goes before 'wide'; 'small' gets no copy for scrubbing.
  const waiting = generator.queue.map(({ assetUuid }) => assetUuid).filter((uuid) => uuid !== 'first')
  generator.stopAll()
  expect(waiting).toEqual(['needed', 'wide'])
})

test('opening a project makes what its timeline needs, and touches no file elsewhere', async () => {
  const source = await bigFilm()
  const private_ = join(media.folder, 'private.txt')
  await writeFile(private_, 'no video')
  const heavy = { width: 3840, height: 2160, original_path: source }
  // Claims a copy outside of the proxy folder, which counts as having none.
  addAsset('used', { ...heavy, proxy_available: true, proxy_path: '../private.txt' })
  addAsset('unused', heavy)
  addAsset('light', { width: 640, height: 360, original_path: source })
  await mkdir(join(project, 'timeline'))
  // 'unused' is in no clip, and 'light' is too small to need a copy, so one job is left.
  const timeline = { tracks: [{ clips: [{ mediaId: 'used' }, { mediaId: 'light' }] }] }
  await writeFile(join(project, 'timeline/timeline_v1.json'), JSON.stringify(timeline))
  await writeFile(join(project, 'assets/proxies/old_720p30.partial.mp4'), 'half')

  const generator = new ProxyGenerator()
  expect(await generator.queueMissingProxies(project)).toEqual({ success: true, queued: 1 })
  expect(index.assets.used).toMatchObject({
    needs_proxy: true,
    proxy_available: false,
    proxy_status: 'pending',
  })
  generator.stopAll()
  expect(existsSync(join(project, 'assets/proxies/old_720p30.partial.mp4'))).toBe(false)

  // The path still leads outside; only with the copy marked as available does deleteProxy get as
  // far as checking it.
  Object.assign(index.assets.used!, { proxy_available: true })
  expect(await generator.deleteProxy(project, 'used')).toMatchObject({ success: false })
  expect(await readFile(private_, 'utf8')).toBe('no video')
  // Nor one of the project's own that is no copy.
  addAsset('wrong', { proxy_available: true, proxy_path: 'timeline/timeline_v1.json' })
  expect(await generator.deleteProxy(project, 'wrong')).toMatchObject({ success: false })
  expect(existsSync(join(project, 'timeline/timeline_v1.json'))).toBe(true)
})

// The id becomes the start of the copy's file name, so one like "../a" would lead out of the proxy
// folder. Each case fails at a check that comes before anything is queued or written.
test.each([
  ['', 'a', '/x', 'proxy needs an absolute project path'],
  ['relative', 'a', '/x', 'proxy needs an absolute project path'],
  ['/p', '', '/x', 'proxy needs an asset id and source path'],
  ['/p', '../a', '/x', 'proxy needs a plain asset id'],
])('a job for project "%s" and asset "%s" is refused', (projectPath, uuid, source, error) => {
  expect(new ProxyGenerator().addToQueue(projectPath, uuid, source)).toEqual({ success: false, error })
})

test('an unknown profile fails its job, and the queue goes on', async () => {
  addAsset('a', {})
  const generator = new ProxyGenerator()
  // Both sources are missing, yet the first error is about the profile: that is checked before the
  // source.
  generator.addToQueue(project, 'a', '/gone', '2160p')
  generator.addToQueue(project, 'b', '/gone')
  expect(await settled(generator)).toBe('Unknown proxy profile: 2160p')
  expect(await settled(generator)).toContain('No such file')
})

test('a copy counts as whole when it is about as long as its source', async () => {
  const make = (name: string, seconds: number) =>
    media.make(name, '-f', 'lavfi', '-i', `color=s=16x16:r=10:d=${seconds}`)
  const source = await make('10s.mp4', 10)
  const cut = media.path('cut.mp4')
  await writeFile(cut, (await readFile(source)).subarray(0, 600))
  // Of 10 seconds, 9.1 are enough and 8.9 are not, so the limit lies near nine tenths.
  expect(await isCompleteCopy(await make('9.1s.mp4', 9.1), source)).toBe(true)
  expect(await isCompleteCopy(await make('8.9s.mp4', 8.9), source)).toBe(false)
  expect(await isCompleteCopy(cut, source)).toBe(false)
  await rm(cut)
})
