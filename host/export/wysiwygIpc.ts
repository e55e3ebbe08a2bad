import { dirname } from 'node:path'
import {
  type ExpectedFilm,
  type ExportProgressEvent,
  FRAME_MARK_ROWS,
  surfaceMeta,
  type WysiwygExportRequest,
  type WysiwygExportResult,
  type WysiwygExportSuccess,
} from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { withCard } from '@/host/engines/card'
import { cancelNamed, ensureFolder, failed, isRunningNamed, messageOf, runNamed } from '@/host/ground'
import { handle, type Sender } from '@/host/handlers'
import { buildCodecOutputOptions, detectHwEncoder, resolveFfmpegPath } from '@/host/media'
import type { AppWindows, Shell } from '@/platform/shell'
import type { CaptureDone } from './captureJob'
import { isMostlyMixed } from './compose'
import { codecRefusal, codecWordOf, SOUND_FILES } from './encoding/codecs'
import { quickened } from './encoding/quickEncode'
import { chooseEncoder, shardCount } from './encoding/wysiwygEncode'
import { intraCacheDir } from './intra/intraWarm'
import { codeOrElse, ShownError } from './messages/failures'
import { failureInWords } from './messages/inWords'
import { jobLog } from './messages/jobLog'
import { FILM_EXTENSIONS } from './outputs'
import { removeUnfinishedFilms } from './outputs/filmPieces'
import { expectPictures } from './outputs/missingSources'
import { checkOutputPath, checkSources, extensionOf, keepSources } from './outputs/outputPath'
import { removeRender } from './outputs/removeRender'
import { expectProbes } from './plain'
import { progressSink } from './queue/progress'
import { cancelExport, enqueueExport, getExportQueue, type MakeFilm, stopQueue } from './queue/queue'
import { registerSavedTimelineHandlers } from './queue/savedTimeline'
import { surfaceOf } from './surface'
import { readyExportPage } from './windows/readyPage'
import { runCaptureExclusive } from './wysiwygEngine'

const EXTENSIONS = [...FILM_EXTENSIONS, ...Object.keys(SOUND_FILES)]

const nameOf = (jobId: string) => `export ${jobId}`
/** Aborted when the application ends. */
let ending = new AbortController()
const running = new Set<Promise<unknown>>()

const refusal = (error: string, code: string): WysiwygExportResult => ({ success: false, error, code })

async function handleExport(
  host: AppWindows,
  sender: Sender,
  request: Partial<WysiwygExportRequest> | undefined,
): Promise<WysiwygExportResult> {
  const { jobId, payload } = request ?? {}
  if (!jobId || typeof jobId !== 'string') return refusal('jobId fehlt', 'BAD_PATH')
  if (!Array.isArray(payload?.tracks)) return refusal('payload.tracks fehlt', 'ENCODE_FAILED')
  if (isRunningNamed(nameOf(jobId))) return refusal('jobId läuft bereits', 'BUSY')
  return runNamed(
    nameOf(jobId),
    (signal) => {
      const tell = (message: ExportProgressEvent) => sender.notify('export:progress', message)
      return makeFilm(host, request as WysiwygExportRequest, tell, signal)
    },
    AbortSignal.any([sender.gone, ending.signal]),
  )
}

/** Encoders of graphics cards, by FFmpeg's names. */
const ON_CARD = /_(nvenc|qsv|amf|vaapi|videotoolbox)$/

async function makeFilm(
  host: AppWindows,
  request: WysiwygExportRequest,
  tell: (message: ExportProgressEvent) => void,
  signal: AbortSignal,
): Promise<WysiwygExportResult> {
  const { jobId, payload, encoder = {}, shards, frameTimeoutMs, fps } = request
  const log = jobLog(jobId)
  try {
    const outputPath = checkOutputPath(request.outputPath, EXTENSIONS)
    await checkSources(payload)
    await expectPictures(payload)
    await keepSources(outputPath, payload)
    await ensureFolder(dirname(outputPath))
    const codecWord = codecWordOf(encoder.codecWord, extensionOf(outputPath))
    const isSound = extensionOf(outputPath) in SOUND_FILES
    const unfit = isSound ? null : codecRefusal(codecWord, extensionOf(outputPath))
    if (unfit) throw new ShownError(unfit, 'ENCODE_FAILED')

    const progress = progressSink(jobId, tell)
    const frames = Math.max(1, Math.ceil((payload.durationSec || 1) * (Number(fps) || 30)))
    const { codec, encoderArgs, shardCap } = quickened(
      await chooseEncoder({
        ...encoder,
        codecWord,
        hasAlpha: request.transparent,
        preferHardware: Boolean(encoder.preferHardware),
        shards: shardCount(frames, shards),
        detectHw: detectHwEncoder,
        codecOptions: buildCodecOutputOptions,
      }),
    )
    let done: CaptureDone | undefined
    const capture = () =>
      runCaptureExclusive(
        {
          ...surfaceOf(request, payload),
          fps: Number(fps) || payload.canvasSettings?.fps || 30,
          codec,
          encoderArgs,
          codecWord,
          hdrMode: encoder.hdrMode,
          outputPath,
          subtitles: request.subtitles,
          soundWord: encoder.soundWord,
          smartRender: request.smartRender,
          chapters: request.chapters,
          jobId,
          shards,
          shardCap,
          frameTimeoutMs,
          intraCacheDir: intraCacheDir(),
        },
        {
          write: progress.write,
          end(event) {
            done = event
            progress.end(event)
          },
        },
        log,
        { shell: host.shell!, signal },
      )
    // All other encoders work on the processor, and so do the windows that draw a film.
    await (ON_CARD.test(codec) ? withCard(`export ${jobId}`, capture) : capture())
    if (!done) throw new ShownError('Der Render endete ohne Ergebnis.', 'ENCODE_FAILED')
    const { event: _, ok, ...facts } = done
    return { success: ok, outputPath, ...facts } satisfies WysiwygExportSuccess
  } catch (error) {
    log(`failed: ${(error as Error).stack ?? error}`)
    // Pictures of a disk that was pulled out only come too late.
    const lost = signal.aborted ? null : await expectPictures(payload).catch((reason) => reason)
    const cause = lost instanceof ShownError ? lost : error
    return refusal(failureInWords(cause, String(request.outputPath)), codeOrElse(cause, 'ENCODE_FAILED'))
  }
}

/** Hidden windows must not outlive the one that asked for them. Resolves when nothing of them is left. */
export async function stopExports() {
  stopQueue()
  ending.abort()
  ending = new AbortController()
  await Promise.all(running)
}

/** Has all ready that a film needs which people are still choosing. */
function prepareFilm(shell: Shell | null, wanted: ExpectedFilm | null) {
  if (!shell || !wanted) {
    shell?.prepareRenderWindows(null)
    if (shell) readyExportPage(shell, null)
    return expectProbes(null)
  }
  const { payload, encoder } = wanted
  const { timeline, ...size } = surfaceOf(wanted, payload ?? ({} as ExportTimelinePayload))
  shell.prepareRenderWindows({
    width: size.width,
    height: size.height + FRAME_MARK_ROWS,
    windows: shardCount(Number.POSITIVE_INFINITY),
  })
  if (!payload) return readyExportPage(shell, size)
  const meta = surfaceMeta(timeline)
  const isMixed = codecWordOf(encoder?.codecWord) === 'h264' && !encoder?.hdrMode
  const isAskedFirst = isMixed && isMostlyMixed(timeline, meta, [{ from: 0, to: meta.totalFrames }])
  readyExportPage(shell, { ...size, timeline, isAskedFirst })
  expectProbes({ payload: timeline, meta })
}

/** Lets pages render timelines as the preview shows them. */
export function registerWysiwygExportHandlers(host: AppWindows) {
  const cleaned = removeUnfinishedFilms().catch((error) => console.warn('[export:wysiwyg] leftovers:', error))
  handle('export:wysiwyg', (sender, request) => {
    const job = cleaned.then(() => handleExport(host, sender, request)).finally(() => running.delete(job))
    running.add(job)
    return job
  })
  const make: MakeFilm = (request, tell, signal) => {
    const job = makeFilm(host, request, tell, AbortSignal.any([signal, ending.signal])).finally(() =>
      running.delete(job),
    )
    running.add(job)
    return job
  }
  registerSavedTimelineHandlers(make)
  handle('export:enqueue', async (_, order) => {
    await cleaned
    return enqueueExport(order, make)
  })
  handle('export:queue', getExportQueue)
  handle('export:cancelQueued', (_, id) =>
    cancelExport(id) ? { success: true } : failed('Dieser Export steht nicht mehr in der Liste.'),
  )
  handle('export:prepare', (_, wanted) => {
    prepareFilm(host.shell, wanted)
    return { success: true }
  })
  handle('export:wysiwygAbort', (_, jobId) =>
    cancelNamed(nameOf(jobId)) ? { success: true } : failed('Kein laufender Export mit dieser Id.'),
  )
  handle('export:encoderInfo', async () => {
    try {
      const found = await detectHwEncoder()
      return { hw: found && found !== 'libx264' ? found : null, ffmpeg: resolveFfmpegPath() }
    } catch (error) {
      return { hw: null, ffmpeg: null, error: messageOf(error) }
    }
  })
  handle('export:removeRender', (_, projectPath, filePath) => removeRender(projectPath, filePath))
}
