import { createWriteStream } from 'node:fs'
import { rename, rm, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { withPatience } from '@/common/async'
import { attempt } from '@/common/basics'
import { AGAIN_AFTER_MS, type HttpAnswer, isLineBroken, sendOnline } from '@/host/ground/http'
import { ensureFolder } from '../ensureFolder'
import { requireFreeDisk } from './disk'
import { DownloadError } from './errors'
import { createMeter, type DownloadProgress } from './meter'
import { sha256File } from './sha256'

/** A connection that says nothing for so long is broken; the next attempt goes on where it stopped. */
const SILENCE_MS = 60_000

interface Artifact {
  url: string
  destPath: string
  /** Without one the file is taken as it comes. */
  sha256?: string | null
  /** Expected size, 0 when unknown. */
  bytes?: number
  onProgress?: (progress: DownloadProgress) => void
  signal?: AbortSignal
}

interface FetchedArtifact {
  path: string
  /** It was there already. */
  cached: boolean
  bytes: number
  verified: boolean
}

const sizeOf = async (path: string) => (await stat(path).catch(() => null))?.size ?? null

/** Loads a file to its place, going on where an earlier attempt broke off. Only a whole, checked file gets there. */
export async function fetchArtifact(artifact: Artifact): Promise<FetchedArtifact> {
  const { destPath, sha256, bytes = 0, signal } = artifact
  // Listening to a download never breaks it.
  const report = (progress: DownloadProgress) => attempt(() => artifact.onProgress?.(progress))
  const digest = async (path: string) => {
    report({ phase: 'verify', fraction: 0 })
    return sha256File(path, (fraction) => report({ phase: 'verify', fraction }), signal)
  }
  await ensureFolder(dirname(destPath))

  const there = await sizeOf(destPath)
  if (there !== null) {
    if (!sha256) return { path: destPath, cached: true, bytes: there, verified: false }
    if ((await digest(destPath)) === sha256)
      return { path: destPath, cached: true, bytes: there, verified: true }
    await rm(destPath, { force: true })
  }

  const part = `${destPath}.part`
  let hasBegun = false
  const begun = (progress: DownloadProgress) => {
    hasBegun = true
    report(progress)
  }
  await withPatience(() => loadPart(artifact, part, begun), {
    pauses: AGAIN_AFTER_MS,
    signal,
    // A server that is away from the start is told at once.
    isPassing: (error) => hasBegun && isLineBroken(error),
  })
  if (sha256) {
    const actual = await digest(part)
    if (actual !== sha256) {
      await rm(part, { force: true })
      throw new DownloadError(
        'ECHECKSUM',
        `Checksum mismatch for ${basename(destPath)} — expected ${sha256}, got ${actual}. The partial file was deleted; retry the download.`,
      )
    }
  }
  await rename(part, destPath)
  const size = (await sizeOf(destPath)) ?? bytes
  report({ phase: 'done', fraction: 1, received: size, total: size })
  return { path: destPath, cached: false, bytes: size, verified: Boolean(sha256) }
}

async function loadPart(artifact: Artifact, part: string, report: (progress: DownloadProgress) => void) {
  const { url, destPath, bytes = 0, signal } = artifact
  const resume = (await sizeOf(part)) ?? 0
  const checkDisk = (size: number) =>
    requireFreeDisk(dirname(destPath), basename(destPath), size > 0 ? Math.max(size - resume, 0) : 0)
  await checkDisk(bytes)

  const headers = resume > 0 ? { Range: `bytes=${resume}-` } : {}
  const answer = await sendOnline({ url, headers, signal, silence: SILENCE_MS })
  if (answer.status === 416 && resume > 0) {
    answer.body.on('error', () => {}).destroy()
    if (isWhole(answer, resume)) return
    await rm(part, { force: true })
    return loadPart(artifact, part, report)
  }
  if (answer.status !== 200 && answer.status !== 206) {
    answer.body.on('error', () => {}).destroy()
    throw new DownloadError('EHTTP', `HTTP ${answer.status} ${answer.body.statusMessage ?? ''} for ${url}`)
  }

  const appends = answer.status === 206
  const before = appends ? resume : 0
  const declared = Number(answer.headers['content-length']) || 0
  const total = declared > 0 ? before + declared : bytes
  try {
    if (bytes === 0) await checkDisk(total)
  } catch (error) {
    answer.body.on('error', () => {}).destroy()
    throw error
  }
  const meter = createMeter(before, total, report)
  await pipeline(answer.body, meter.stream, createWriteStream(part, { flags: appends ? 'a' : 'w' }), {
    signal,
  })
  if (meter.received() === 0 && before === 0)
    throw new DownloadError('EEMPTY', `Empty response body for ${url}`)
}

/** What was loaded earlier may be the whole file, or of a longer one that has been replaced since. */
function isWhole({ headers }: HttpAnswer, size: number): boolean {
  const full = /\/(\d+)$/.exec(headers['content-range'] ?? '')?.[1]
  return full === undefined || Number(full) === size
}
