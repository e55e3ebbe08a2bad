/*
 * Turns requests for speech, voice samples and mouth movement into engine commands and looks after
 * the files that come of them. Source paths given by a caller pass allowedPath before the engine
 * gets them. Takes are read into memory and deleted, while samples and their cleaned copies stay
 * on disk and are used again as long as they aren't empty.
 */
import { readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { OpenRecord } from '@/host/bridge/contract/records'
import { allowedPath, EngineError, newId } from '@/host/engines/child'
import { ensureDirs, refsDir, takesDir } from './paths'
import { askVoices } from './sidecar'

const MINUTE = 60_000

type Result = OpenRecord & { path?: string }

export const ask = (command: string, params: object, minutes: number) =>
  askVoices<Result>(command, params, { stallTimeoutMs: minutes * MINUTE })

const hasSound = async (path: string) => ((await stat(path).catch(() => null))?.size ?? 0) > 0

/** Has the engine write beside the file's place: a run that broke off must leave no mute voice for ever. */
async function made(path: string, command: string, params: object, minutes: number): Promise<Result> {
  // The part lies in the same folder, so the rename puts the finished file in place in one step.
  // The new id keeps two runs for the same file apart.
  const part = `${path.replace(/\.wav$/i, '')}.${newId()}.part.wav`
  try {
    const result = await ask(command, { ...params, outPath: part }, minutes)
    const written = result.path ?? part
    // Checked before the rename, so an empty result never replaces a file that is already there.
    if (!(await hasSound(written))) throw new EngineError('Die Stimmprobe ist leer.', 'EEMPTY')
    await rename(written, path)
    return { ...result, path }
  } finally {
    // After a successful rename there is usually nothing left here, which force accepts.
    await rm(part, { force: true })
  }
}

export async function speak(payload: OpenRecord) {
  await ensureDirs()
  const refAudio = payload.refAudio ? await allowedPath(payload.refAudio) : payload.refAudio
  const outPath = join(takesDir(), `take_${newId()}.wav`)
  // outPath comes after the payload, so one that the caller sent along has no effect.
  const result = await ask('speak', { ...payload, refAudio, outPath }, 10)
  const path = result.path ?? outPath
  const data = await readFile(path)
  // Not waited for: the sound is in memory by now, and a file that can't be deleted must not fail
  // the speech.
  void rm(path, { force: true }).catch(() => {})
  return { ...result, data }
}

export async function sample(voice?: string) {
  await ensureDirs()
  // Slashes become underscores, so the name stays a single file within refsDir.
  const name = String(voice || 'af_heart').replaceAll(/[^A-Za-z0-9_.-]/g, '_')
  const path = join(refsDir(), `${name}.wav`)
  if (await hasSound(path)) return { path, cached: true }
  return { ...(await made(path, 'sample', { voice }, 10)), cached: false }
}

const beside = (path: string, kind: string) => `${path.replace(/\.wav$/i, '')}.${kind}.wav`

const sampleAt = async (path: unknown): Promise<string> => {
  if (!path) throw new EngineError('Keine Stimmprobe angegeben.', 'EENGINE')
  return allowedPath(path)
}

export async function cleanRef(given: unknown) {
  const inPath = await sampleAt(given)
  const path = beside(inPath, 'clean')
  if (await hasSound(path)) return { path, cached: true }
  return { ...(await made(path, 'clean_ref', { inPath }, 15)), cached: false }
}

export async function pureRef(given: unknown, anchor?: unknown) {
  const inPath = await sampleAt(given)
  const anchorPath = anchor ? await allowedPath(anchor) : undefined
  // Made anew on each call, since the result depends on the anchor as well as on the sample.
  return made(beside(inPath, 'pure'), 'pure_ref', { inPath, ...(anchorPath && { anchorPath }) }, 10)
}

export async function mouthActivity({ video, frameSize, questions }: OpenRecord) {
  if (!video) throw new EngineError('Kein Video angegeben.', 'EENGINE')
  return ask('mouth_activity', { video: await allowedPath(video), frameSize, questions: questions ?? [] }, 15)
}
