/*
 * Starts Blender with the drawing script and listens to its output. Lines that begin with the mark
 * carry JSON events: progress goes straight to the caller, while the last result or error is kept
 * until the process has ended. A run ends early when the caller aborts or when nothing has been
 * heard for too long. What the caller gets is decided afterwards, in a fixed order of causes.
 */
import { join } from 'node:path'
import { StringDecoder } from 'node:string_decoder'
import { whenSilent } from '@/common/async'
import { jsonOrNull } from '@/common/basics'
import type { OpenRecord } from '@/host/bridge/contract/records'
import { EngineError } from '@/host/engines/child'
import type { Listener } from '@/host/ground'
import { failureOf, lineReader, runProgram } from '@/host/ground/process'
import { resolveFfmpegPath } from '@/host/media'
import { status } from './blender'
import { sourceDir } from './paths'

const MARK = 'BLOCKOUT '
/** A frame of a crowded place takes seconds; a renderer that says nothing for so long hangs. */
const SILENT_MS = 10 * 60_000
const LONGEST_LINE = 1024 ** 2

/** Null for a line that Blender's own words have fallen into. */
const eventOf = (
  text: string,
): { type: 'progress' | 'result' | 'error'; data?: OpenRecord; error?: string } | null => jsonOrNull(text)

/** Runs the drawing script inside of Blender, without a window. */
export async function runBlender(args: readonly string[], { onProgress, signal }: Listener<OpenRecord>) {
  const silence = new AbortController()
  const { timer, heard } = whenSilent(SILENT_MS, () => silence.abort())
  let result: OpenRecord | undefined
  let failure: string | undefined
  const readLine = (line: string) => {
    const event = line.startsWith(MARK) && eventOf(line.slice(MARK.length))
    if (!event) return
    const { type, data, error, ...progress } = event
    if (type === 'progress') onProgress?.(progress)
    else if (type === 'result') result = data
    else failure = error
  }
  // A chunk may end inside a character, such as between the two bytes of `ö`; the decoder holds
  // the first byte back until the rest comes.
  const text = new StringDecoder('utf8')
  const read = lineReader(readLine, LONGEST_LINE)
  const ended = await runProgram(
    (await status()).program,
    ['-b', '--factory-startup', '-P', join(sourceDir(), 'render.py'), '--', ...args],
    {
      env: {
        ...process.env,
        BLOCKOUT_FFMPEG: process.env.ZQ_BLOCKOUT_FFMPEG || resolveFfmpegPath(),
        PYTHONDONTWRITEBYTECODE: '1',
      },
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
      background: true,
      onOutput(chunk) {
        // Any output counts as a sign of life, also Blender's own lines without the mark.
        heard()
        read(text.write(chunk))
      },
    },
  )
  clearTimeout(timer)
  // The order matters: an aborted process can also end without a result, and would otherwise be
  // reported as a drawing that failed.
  signal?.throwIfAborted()
  if (silence.signal.aborted) throw new EngineError('Blender antwortet nicht mehr.', 'ESTALL')
  if (failure) throw new EngineError(failure)
  if (!result) throw new EngineError(failureOf('Blender', ended) ?? 'Blender hat nichts gezeichnet.')
  return result
}
