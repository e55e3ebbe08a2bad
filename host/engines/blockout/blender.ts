/*
 * Finds or installs the Blender build that the manifest names for this platform and processor.
 * `install` fetches the archive, checks it against a SHA-256 sum from the manifest or from the
 * published list, unpacks it beside the current installation, swaps the folders and then writes
 * the stamp file. Errors of the download and of the unpacking leave as `EngineError` with a code
 * for the step that broke. `status` looks for the program file alone and does not read the stamp.
 */
import { readFile, rename, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { EngineError } from '@/host/engines/child'
import { createSharedWork, type Listener, messageOf, pathExists, writeJsonFile } from '@/host/ground'
import { type DownloadProgress, extractTar, fetchArtifact } from '@/host/ground/download'
import { readText, send } from '@/host/ground/http'
import { blenderDir, ensureDirs, homeDir, sourceDir, stampFile } from './paths'

interface Build {
  url: string
  /** Null: taken from the list that the release publishes. */
  sha256: string | null
  bytes: number
  folder: string
  binary: string
}

interface Manifest {
  version: string
  checksumFile: string
  builds: Partial<Record<string, Build>>
}

type BlenderProgress = Partial<DownloadProgress> & { label?: string }
export type Steps = Listener<BlenderProgress>

const LIST_MS = 30_000
const DOWNLOAD_HOST = 'https://download.blender.org'
const hostAddress = () => process.env.ZQ_BLOCKOUT_HOST || DOWNLOAD_HOST
const platformKey = () => `${process.platform}-${process.arch}`

const readManifest = async () =>
  JSON.parse(await readFile(join(sourceDir(), 'manifest.json'), 'utf8')) as Manifest

const usualName = process.platform === 'win32' ? 'blender.exe' : 'blender'

export async function status() {
  const build = (await readManifest()).builds[platformKey()]
  // An empty variable counts as unset because of `||`; the tests rely on that to get back to the
  // installed program.
  const program = process.env.ZQ_BLOCKOUT_BLENDER || join(blenderDir(), build?.binary ?? usualName)
  const ready = await pathExists(program)
  return { ready, installable: Boolean(build), platform: platformKey(), program }
}

async function publishedDigest(manifest: Manifest, name: string, signal?: AbortSignal): Promise<string> {
  const answer = await send({ url: hostAddress() + manifest.checksumFile, within: LIST_MS, signal })
  const list = answer.status === 200 ? await readText(answer) : ''
  const line = list.split('\n').find((one) => one.trim().endsWith(name))
  const digest = /^[0-9a-f]{64}\b/i.exec(line?.trim() ?? '')?.[0]
  if (!digest) throw new EngineError(`Für ${name} ist keine Prüfsumme bekannt.`, 'ECHECKSUM')
  return digest.toLowerCase()
}

const coded = (error: unknown, code: string) =>
  error instanceof EngineError ? error : new EngineError(messageOf(error), code)

async function unpack(archive: string, build: Build, { signal }: Steps) {
  const fresh = join(homeDir(), 'unpacking')
  await rm(fresh, { recursive: true, force: true })
  try {
    await extractTar(archive, fresh, { signal, cleanupDir: fresh })
    // The old installation goes only after the new one is unpacked in full, so a broken archive or
    // a cancel during extraction leaves it in place.
    await rm(blenderDir(), { recursive: true, force: true })
    await rename(join(fresh, build.folder), blenderDir())
  } finally {
    await rm(fresh, { recursive: true, force: true })
  }
}

async function load(steps: Steps) {
  const manifest = await readManifest()
  const build = manifest.builds[platformKey()]
  if (!build) throw new EngineError(`Kein Blender-Build für ${platformKey()}.`, 'EPLATFORM')
  await ensureDirs()
  const archive = join(homeDir(), basename(build.url))
  const label = `Blender ${manifest.version}`
  const { signal } = steps
  try {
    const sha256 = build.sha256 ?? (await publishedDigest(manifest, basename(build.url), signal))
    await fetchArtifact({
      url: hostAddress() + build.url,
      destPath: archive,
      sha256,
      bytes: build.bytes,
      signal,
      onProgress: (progress) => steps.onProgress?.({ ...progress, label }),
    })
  } catch (error) {
    // A wrong or unknown sum keeps its own code; other plain errors here count as a failed
    // download. `coded` passes an `EngineError` on unchanged.
    const isWrong = (error as { code?: string }).code === 'ECHECKSUM'
    throw coded(error, isWrong ? 'ECHECKSUM' : 'EDOWNLOAD')
  }
  await unpack(archive, build, steps).catch((error) => {
    throw coded(error, 'EUNPACK')
  })
  await writeJsonFile(stampFile(), { version: manifest.version, installed: new Date().toISOString() })
  // Reached only after a good unpack; when that fails, the archive stays in the home folder.
  await rm(archive, { force: true })
  return { version: manifest.version }
}

const loadOnce = createSharedWork<{ version: string }, BlenderProgress>()

/** Whoever asks while Blender is being loaded waits for the same one. What has arrived stays for the next time. */
export const install = (steps: Steps = {}) => loadOnce('', load, steps)
