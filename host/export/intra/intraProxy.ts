import { createHash } from 'node:crypto'
import { readdir, rm, stat, utimes } from 'node:fs/promises'
import { basename, extname, join, resolve } from 'node:path'
import { succeeds } from '@/common/async'
import { filePathOf, isPlainPicture, type PictureTraits, toLocalMediaUrl } from '@/common/media'
import {
  type AssetRecord,
  clipEnd,
  type ExportTimelinePayload,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { drawnClips } from '@/common/timeline'
import { createSerialQueue, ensureFolder, messageOf, replaceFile } from '@/host/ground'
import { KILLED } from '@/host/ground/process'
import {
  copyEncoder,
  copyExtension,
  decoderArgs,
  failureOf,
  pictureOf,
  probe,
  type RunOptions,
  readTraits,
  runProgram,
  screenPictures,
  wholePictures,
} from '@/host/media'
import { againIfKilled } from '../encoding/pieces'
import { AbortedError, throwIfAborted } from '../messages/failures'

const GIB = 1024 ** 3
export const CACHE_CAP_BYTES = 20 * GIB

type Log = (message: string) => void

interface IntraOptions {
  cacheDir: string
  ffmpeg: string
  log?: Log
  signal?: AbortSignal
  /** Of the encoder; all cores when absent. */
  threads?: number
}

/** What an export page decodes by itself, frame by frame and going forward. */
const READABLE_CONTAINER = /mp4|matroska|webm/
const READABLE_CODECS = new Set(['h264', 'vp8', 'vp9', 'av1'])
const READABLE_PIXELS = new Set(['yuv420p', 'yuvj420p'])

const probes = createSerialQueue(4)
const readable = new Set<string>()

const identityOf = async (source: string) => {
  const { size, mtimeMs } = await stat(source).catch(() => ({ size: 0, mtimeMs: 0 }))
  return { size, identity: `${source}|${size}|${mtimeMs}` }
}

const isReadable = (container = '', codec = '', pixels = '') =>
  READABLE_CONTAINER.test(container) && READABLE_CODECS.has(codec) && (!pixels || READABLE_PIXELS.has(pixels))

/** Learns from the project's list what its import has seen: asking each film again would take as many programs. */
export async function learnFromRecord(source: string, record: AssetRecord) {
  const { container, codec, pixelFormat, traits } = record
  if (!container || !traits || !isPlainPicture(traits)) return
  if (!isReadable(container, codec ?? '', pixelFormat ?? '')) return
  const { size, identity } = await identityOf(source)
  if (size > 0 && size === record.size) readable.add(identity)
}

/** Whether the export page needs another file to draw this one exactly. */
export async function needsIntraProxy(source: string, { signal }: Pick<IntraOptions, 'signal'> = {}) {
  const { identity } = await identityOf(source)
  if (readable.has(identity)) return false
  try {
    // Others have asked for the same already.
    const probed = await probes.enqueue(() => probe(source), signal)
    const picture = pictureOf(probed)
    const isDrawn =
      isReadable(probed.format?.format_name, picture?.codec_name, picture?.pix_fmt) &&
      isPlainPicture(await readTraits(source))
    if (isDrawn) readable.add(identity)
    return !isDrawn
  } catch {
    throwIfAborted(signal)
    return true
  }
}

/** Every frame can be decoded alone, looks as players show the source, and keeps its time. Films sound from the source. */
const buildIntraArgs = (src: string, dst: string, traits: PictureTraits, threads = 0): string[] => [
  ...['-y', '-hide_banner', '-loglevel', 'error', ...decoderArgs(traits), '-i', src, '-map', '0:V:0'],
  ...['-vf', [...wholePictures(traits), ...screenPictures(traits), EVEN].join(',')],
  ...copyEncoder(traits, { quality: { h264: 12, vp9: 12 }, keyEvery: 1 }),
  ...(threads > 0 ? ['-threads', `${threads}`] : []),
  ...['-fps_mode', 'passthrough', '-f', traits.hasAlpha ? 'webm' : 'mp4', dst],
]

/** The encoders take whole pairs of pixels only. */
const EVEN = 'crop=trunc(iw/2)*2:trunc(ih/2)*2'

/** Counts up whenever the same source becomes another picture, so that older copies are not taken. */
const LOOK = 3

const running = new Map<string, Promise<string | null>>()

async function encode(src: string, dst: string, { ffmpeg, signal, threads }: IntraOptions) {
  const options: RunOptions = { signal, background: threads !== undefined }
  const args = buildIntraArgs(src, dst, await readTraits(src), threads)
  const result = await runProgram(ffmpeg, args, options)
  throwIfAborted(signal)
  const failure = failureOf(basename(ffmpeg), result)
  if (failure) throw Object.assign(new Error(failure), result.killedBy && { code: KILLED })
}

async function makeIntra(source: string, target: string, options: IntraOptions): Promise<string | null> {
  const { log = () => {}, signal } = options
  if (!(await needsIntraProxy(source, { signal }))) {
    log(`intra: drawn as it is: ${basename(source)}`)
    return null
  }
  const started = performance.now()
  try {
    await replaceFile(
      target,
      (part) => againIfKilled(() => encode(source, part, options)),
      (file) => `${file}.part`,
    )
  } catch (error) {
    if (error instanceof AbortedError) throw error
    log(`intra: transcode failed for ${basename(source)} (${messageOf(error)}); rendering from the original`)
    return null
  }
  const { size } = await stat(target)
  const ms = Math.round(performance.now() - started)
  log(`intra: ${basename(source)} → ${Math.round(size / 1024 ** 2)} MB in ${ms}ms`)
  return target
}

/** The file to draw a source from; null when that is the source itself. */
export async function ensureIntraProxy(source: string, options: IntraOptions): Promise<string | null> {
  const { cacheDir, ffmpeg, log } = options
  if (!source || !cacheDir || !ffmpeg) return null
  const facts = await stat(source).catch(() => null)
  if (!facts) {
    log?.(`intra: source missing, left as is: ${source}`)
    return null
  }
  const traits: Partial<PictureTraits> = await readTraits(source).catch(() => ({}))
  const look = traits.firstPicture ? LOOK + 1 : LOOK
  const identity = [resolve(source), facts.size, Math.floor(facts.mtimeMs), look].join('|')
  const extension = copyExtension({ hasAlpha: traits.hasAlpha ?? false })
  const target = join(cacheDir, `${createHash('sha1').update(identity).digest('hex')}${extension}`)
  const known = await stat(target).catch(() => null)
  if (known && known.size > 0) {
    const now = new Date()
    await utimes(target, now, now).catch(() => {})
    return target
  }
  const job = running.get(target)
  if (job)
    return job.catch((error) => {
      // Whoever had begun it has given it up.
      if (!(error instanceof AbortedError)) throw error
      throwIfAborted(options.signal)
      return ensureIntraProxy(source, options)
    })
  await ensureFolder(cacheDir)
  const started = makeIntra(source, target, options).finally(() => running.delete(target))
  running.set(target, started)
  return started
}

/** Removes what was not used for longest, until the folder is small enough; files in use are spared. */
export async function pruneCache(
  folder: string,
  capBytes: number,
  spared: ReadonlySet<string>,
  /** Spares those that were used more lately, too. */
  unusedForMs = 0,
) {
  const names = await readdir(folder).catch(() => [])
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name)
      const { size, atimeMs, mtimeMs } = await stat(path)
      return { path, size, usedAt: Math.max(atimeMs, mtimeMs) }
    }),
  ).catch(() => [])
  // Left by a transcode that was killed with the application.
  const lost = files.filter(({ path }) => path.endsWith('.part') && !running.has(path.slice(0, -5)))
  for (const { path } of lost) await rm(path, { force: true }).catch(() => {})

  const kept = files
    .filter(({ path }) => ['.mp4', '.webm'].includes(extname(path)))
    .sort((a, b) => a.usedAt - b.usedAt)
  let sum = kept.reduce((sum, { size }) => sum + size, 0)
  for (const { path, size, usedAt } of kept) {
    if (sum <= capBytes) return
    if (spared.has(path) || Date.now() - usedAt < unusedForMs) continue
    if (await succeeds(rm(path))) sum -= size
  }
}

/** Seconds beside a film's part of the timeline in which a transition may still reach into it. */
const MARGIN = 10

/** Media that a film shows; the project also holds hours of footage that it doesn't. */
function drawnMediaIds({ tracks, editorState, startSec, endSec }: ExportTimelinePayload) {
  const isFar = (clip: TimelineClip) => clip.start > endSec + MARGIN || clipEnd(clip) < startSec - MARGIN
  const near = tracks.map((track) => ({ ...track, clips: track.clips.filter((clip) => !isFar(clip)) }))
  return new Set(drawnClips(near, editorState?.compositions).map(({ mediaId }) => mediaId))
}

/** What may name a file. */
interface Pointed {
  url?: string | null
  path?: string | null
  src?: string | null
  traits?: PictureTraits
}

interface PrepareOptions extends IntraOptions {
  onProgress?(done: number, total: number, name: string): void
  capBytes?: number
}

/** Points a payload at files that the export page can draw. */
export async function prepareIntraProxies(payload: ExportTimelinePayload, options: PrepareOptions) {
  const { cacheDir, signal, onProgress, capBytes = CACHE_CAP_BYTES } = options
  const drawn = drawnMediaIds(payload)
  const candidates = payload.media
    .filter(({ id, type, url }) => type === 'video' && url?.startsWith('local-media:') && drawn.has(id))
    .map(({ url, name }) => ({ path: filePathOf(url), name }))
  const needs = await Promise.all(candidates.map(({ path }) => needsIntraProxy(path, { signal })))
  const sources = candidates.filter((_, i) => needs[i])

  const replaced = new Map<string, string>()
  for (const [done, { path, name }] of sources.entries()) {
    throwIfAborted(signal)
    const label = name || basename(path)
    onProgress?.(done, sources.length, label)
    const intermediate = await ensureIntraProxy(path, options)
    if (intermediate) replaced.set(resolve(path), intermediate)
    onProgress?.(done + 1, sources.length, label)
  }
  if (replaced.size === 0) return { payload, proxied: [] }
  await pruneCache(cacheDir, capBytes, new Set(replaced.values()))

  const pointed = <Item extends Pointed>(item: Item): Item => {
    const found = (address: string | null | undefined) =>
      address ? replaced.get(resolve(filePathOf(address))) : undefined
    const [url, path, src] = [found(item.url), found(item.path), found(item.src)]
    return {
      ...item,
      ...(url && { url: toLocalMediaUrl(url) }),
      ...(path && { path }),
      ...(src && { src }),
      // The copy begins with it.
      ...(url && item.traits && { traits: { ...item.traits, firstPicture: 0 } }),
    }
  }
  const redrawn = (tracks: TimelineTrack[]) =>
    tracks.map((track) => ({ ...track, clips: track.clips?.map((clip): TimelineClip => pointed(clip)) }))
  const { compositions } = payload.editorState ?? {}
  return {
    payload: {
      ...payload,
      media: payload.media.map(pointed),
      tracks: redrawn(payload.tracks),
      editorState: {
        ...payload.editorState,
        ...(compositions && {
          compositions: compositions.map((inner) => ({ ...inner, tracks: redrawn(inner.tracks) })),
        }),
      },
    },
    proxied: [...replaced.keys()],
  }
}
