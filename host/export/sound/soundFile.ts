import { copyFile, rm, stat } from 'node:fs/promises'
import { surfaceMeta } from '@/common/export'
import { writeWhole } from '@/host/media'
import type { Capture } from '../captureJob'
import type { SoundCodec } from '../encoding/codecs'
import { AbortedError, codeOrElse, ShownError, withCode } from '../messages/failures'
import { workFolder } from '../outputs/filmPieces'
import { mountExportWindow } from '../windows/wysiwygWindow'
import { prepareFilmSound } from './filmSound'

/** A page that mixes draws nothing. */
const SIZE = { width: 64, height: 36 }

/** Writes what a timeline sounds like into a file without pictures. */
export async function renderSound(
  codec: SoundCodec,
  ...[job, sink, log, { shell, signal = new AbortController().signal }]: Parameters<Capture>
) {
  const { timeline, outputPath, jobId, frameTimeoutMs: timeoutMs } = job
  const started = performance.now()
  const folder = await workFolder()
  const tell = (message: string) => log(`sound ${jobId}: ${message}`)
  try {
    const { durationSec } = surfaceMeta(timeline)
    const onProgress = (done: number) => sink.write({ event: 'mixed', done })
    const mixIn = prepareFilmSound(timeline, { shell, folder, codec, signal, log: tell, onProgress })
    const payload = JSON.stringify({ ...timeline, tracks: [] })
    const window = await mountExportWindow(shell, { ...SIZE, payload, signal, timeoutMs, log: tell })
    const sound = await mixIn(window, durationSec).finally(() => window.release())
    if (sound.isMissing)
      throw new ShownError(
        'Der Ton konnte nicht gemischt werden: Meist ist der Datenträger für Zwischendateien voll, oder eine Datei fehlt.',
        'ENCODE_FAILED',
      )
    if (!sound.path) throw new ShownError('Auf der Timeline ist nichts zu hören.', 'ENCODE_FAILED')
    await writeWhole(outputPath, (partial) => copyFile(sound.path!, partial))
    const { size: bytes } = await stat(outputPath)
    sink.end({
      event: 'done',
      ok: true,
      bytes,
      ms: Math.round(performance.now() - started),
      shards: 1,
      framesPerSec: null,
      audioMissing: false,
      audioSkipped: sound.skipped,
      undrawnEffects: [],
      frozen: false,
      staleFrames: 0,
      movingFrames: null,
      encoder: codec.options[1]!,
    })
  } catch (error) {
    throw signal.aborted ? new AbortedError() : withCode(error, codeOrElse(error, 'ENCODE_FAILED'))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
