import { randomUUID } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { defer, whenSilent } from '@/common/async'
import { keptFor } from '@/common/basics'
import type { ExportAudioMix } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { messageOf } from '@/host/ground'
import { resolveFfmpegPath, runJob } from '@/host/media'
import type { Shell } from '@/platform/shell'
import type { SoundCodec } from '../encoding/codecs'
import { againIfKilled } from '../encoding/pieces'
import type { ExportWindow } from '../windows/wysiwygWindow'
import { prepareAudioSegments } from './audioSegments'

const PREFIX = '/__film-sound/'
/** A page that mixes sends a piece every few seconds. */
const SILENT_FOR_MS = 120_000

interface Receiver {
  file: FileHandle
  heard(): void
  onProgress?: (done: number) => void
}

async function append(
  receiver: Receiver | undefined,
  request: IncomingMessage,
  response: ServerResponse,
  done: string | null,
): Promise<void> {
  if (!receiver || request.method !== 'POST') return void response.writeHead(receiver ? 405 : 404).end()
  for await (const chunk of request) await receiver.file.appendFile(chunk)
  receiver.heard()
  if (done !== null) receiver.onProgress?.(Number(done))
  response.writeHead(204).end()
}

/** Files that pages are writing, by the last part of their address. */
const receiversOf = keptFor((shell: Shell) => {
  const open = new Map<string, Receiver>()
  shell.route(PREFIX, (request, response, url) =>
    append(open.get(url.pathname.slice(PREFIX.length)), request, response, url.searchParams.get('done')),
  )
  return open
})

/** Lets an export page mix the sound of its film into a WAV file. Null when there is nothing to hear. */
async function mixInto(
  path: string,
  shell: Shell,
  { window, lost }: ExportWindow,
  payload: ExportTimelinePayload,
  onProgress?: (done: number) => void,
): Promise<ExportAudioMix | null> {
  const files = receiversOf(shell)
  const id = randomUUID()
  const file = await open(path, 'w')
  const { promise: stalled, reject } = defer<never>()
  const { timer, heard } = whenSilent(SILENT_FOR_MS, () => reject(new Error('the sound mix has stalled')))
  files.set(id, { file, heard, onProgress })
  try {
    const question = `__exporter.renderAudio(${JSON.stringify(PREFIX + id)}, ${JSON.stringify(payload)})`
    return await Promise.race([window.evaluate<ExportAudioMix | null>(question), lost, stalled])
  } finally {
    clearInterval(timer)
    files.delete(id)
    await file.close()
  }
}

export interface FilmSound {
  /** The encoded sound, as long as the picture; null for a silent film. */
  path: string | null
  /** Clips should be heard, but there is no sound. */
  isMissing: boolean
  /** Names of clips whose sound could not be read. */
  skipped: string[]
}

export const SILENT: FilmSound = { path: null, isMissing: false, skipped: [] }

interface FilmSoundOptions {
  shell: Shell
  folder: string
  codec: SoundCodec
  /** Of the picture. */
  seconds: number
  log(message: string): void
  /** From 0 to 1, while it is mixed. */
  onProgress?(done: number): void
  signal: AbortSignal
}

/** Makes the sound of a film while its pictures are drawn. `mixIn` needs a page that shows the film. */
export function prepareFilmSound(payload: ExportTimelinePayload, options: Omit<FilmSoundOptions, 'seconds'>) {
  const { shell, folder, codec, log, onProgress, signal } = options
  const segments = prepareAudioSegments(payload, {
    tmpDir: folder,
    ffmpeg: resolveFfmpegPath(),
    log,
    signal,
  })
  segments.catch(() => {})

  return async function mixIn(window: ExportWindow, seconds: number): Promise<FilmSound> {
    const { payload, cut, failed } = await segments
    if (cut + failed > 0) log(`${cut} audio segment(s) cut, ${failed} failed`)
    const [wav, path] = [join(folder, 'mix.wav'), join(folder, `audio${codec.extension}`)]
    let isBroken = false
    const mix = await mixInto(wav, shell, window, payload, onProgress).catch((error) => {
      if (signal.aborted || window.state.gone) throw error
      log(`the sound could not be mixed (${messageOf(error)})`)
      isBroken = true
      return null
    })
    if (mix?.skipped)
      log(`audio mix skipped ${mix.skipped} of ${mix.total} clip(s): ${mix.skippedClips.join(', ')}`)
    if (!mix) return { path: null, isMissing: isBroken, skipped: [] }
    // Sound that ends a moment early would cut off the last pictures.
    const length = ['-af', 'apad', '-t', `${seconds}`]
    // Very long films have more of it than the file's head can say.
    const args = ['-ignore_length', '1', '-i', wav, ...length, ...codec.options, '-y', path]
    await againIfKilled(() => runJob(args, { signal }))
    return { path, isMissing: false, skipped: mix.skippedClips }
  }
}
