/*
 * Has the desktop host analyse one video and turns the host's notices into a single stream of
 * events for the caller. The runtime is installed first, then the video is analysed, then the
 * record is read from the path in the answer and, unless that is switched off, made into a report.
 * Both long steps run as jobs with an id of their own, whose listeners live as long as the job and
 * whose cancelling hangs on the caller's signal. Events pass through the stages runtime, analyze,
 * report and pipeline in this order; a failure is thrown, so pipeline then never comes.
 */
import type { AnalysisAnswer } from '@/common/analysis'
import { withStop } from '@/common/async'
import { attempt, isNumber, messageOf } from '@/common/basics'
import { analysisBridge, readAnalysisRecord } from '@/making/analysis/bridge'
import { type AnalysisPreset, PRESET_TIERS, RESTRICTED_TIERS, SPEECH_TIER } from '@/making/analysis/presets'

export interface AnalysisEvent {
  stage: 'runtime' | 'analyze' | 'report' | 'pipeline'
  status: 'running' | 'done' | 'error'
  progress?: number
  summary?: string
  bytesPerSec?: number
  etaSec?: number | null
  /** What has to be loaded before the first analysis. */
  downloadBytes?: number
  /**
   * The engine's own stage and its progress within that stage, while "progress" above stands for
   * the analysis as a whole.
   */
  engineStage?: string
  engineStatus?: string
  engineProgress?: number
  error?: string
}

/** Parts of a video, in seconds. */
export type Windows = [from: number, to: number][]

export interface AnalyseOptions {
  sourcePath: string
  mediaId?: string
  projectPath?: string
  preset?: AnalysisPreset
  allowRestrictedModels?: boolean
  /** Loads what writes down speech, where that is missing. */
  loadsSpeech?: boolean
  only?: string[]
  skip?: string[]
  ranges?: Windows | Record<string, Windows>
  sampleEvery_s?: Record<string, number>
  sceneEvery?: number
  baseRecord?: string
  timeOffset_s?: unknown
  language?: string
  script?: string
  contentHash?: string
  sceneModel?: string
  writeReport?: boolean
  onEvent?: (event: AnalysisEvent) => void
  onLog?: (message: { text?: string }) => void
  signal?: AbortSignal
}

let jobs = 0

interface JobNotice extends Pick<AnalysisEvent, 'summary' | 'progress' | 'bytesPerSec' | 'etaSec'> {
  stage?: string
  status?: string
  label?: string
  phase?: string
  fraction?: number
  overall?: number
}

async function runJob<T>(
  prefix: string,
  { signal, onLog }: AnalyseOptions,
  onProgress: (notice: JobNotice) => void,
  run: (jobId: string) => Promise<T>,
): Promise<T> {
  const bridge = analysisBridge()
  // The counter keeps apart two jobs that start within the same millisecond.
  const jobId = `${prefix}_${Date.now().toString(36)}_${++jobs}`
  // Listening begins before the job does, so its first notices aren't missed.
  const hooks = [
    bridge.onProgress(jobId, (notice) => onProgress(notice as JobNotice)),
    bridge.onLog(jobId, (message) => onLog?.(message as { text?: string })),
  ]
  // A cancel that fails is swallowed, or it would show up as an unhandled rejection beside the
  // job's own outcome.
  const cancel = () => bridge.cancel({ jobId }).catch(() => {})
  try {
    return await withStop(signal, cancel, () => run(jobId))
  } finally {
    // Runs after success, failure and stop alike; otherwise the listeners of finished jobs would
    // pile up.
    for (const unhook of hooks) unhook()
  }
}

/** Analyses a video on this computer and writes its report. A cancelled analysis answers what it has found. */
export async function analyzeClipLocal(options: AnalyseOptions) {
  const {
    sourcePath,
    preset = 'balanced',
    allowRestrictedModels = false,
    loadsSpeech = false,
    writeReport = true,
    signal,
  } = options
  if (!sourcePath) throw new Error('analyzeClipLocal: sourcePath is required')
  // Looks at own keys only, so an inherited name such as "toString" is refused as well.
  if (!Object.hasOwn(PRESET_TIERS, preset))
    throw new Error(
      `analyzeClipLocal: unknown preset "${preset}" (expected ${Object.keys(PRESET_TIERS).join(', ')})`,
    )
  const bridge = analysisBridge()
  const tell = (event: AnalysisEvent) => {
    // The listener's own trouble.
    attempt(() => options.onEvent?.(event))
  }

  const { runtime } = await bridge.status()
  // Speech counts only when it is to be loaded, and the same sum goes out with each notice of the
  // install.
  const downloadBytes = runtime.downloadBytes + (loadsSpeech ? runtime.speechBytes : 0)
  tell({
    stage: 'runtime',
    status: 'running',
    progress: 0,
    summary: 'Preparing local runtime…',
    downloadBytes,
  })
  // The speech tier is taken out unless asked for, even where the preset lists it.
  const tiers = [...PRESET_TIERS[preset], ...(allowRestrictedModels ? RESTRICTED_TIERS : [])].filter(
    (tier) => loadsSpeech || tier !== SPEECH_TIER,
  )
  await runJob(
    'vdm2_install',
    options,
    ({ fraction, label, phase, bytesPerSec, etaSec }) =>
      tell({
        stage: 'runtime',
        status: 'running',
        ...(isNumber(fraction) && { progress: fraction }),
        summary: label ?? phase,
        bytesPerSec,
        etaSec,
        downloadBytes,
      }),
    (jobId) => bridge.ensureRuntime({ jobId, tiers }),
  )
  // If the install came back although a stop was asked for, this throws before an analysis starts.
  signal?.throwIfAborted()
  tell({ stage: 'runtime', status: 'done', progress: 1, summary: 'Runtime ready' })

  const result = await analyse(options, preset, tell)
  tell({ stage: 'report', status: 'running', progress: 0, summary: 'Building document…' })
  const record = await readAnalysisRecord(result.jsonPath)
  let reportPath: string | null = null
  if (writeReport) {
    const { writeReportArtifacts } = await import('./report')
    ;({ reportPath } = await writeReportArtifacts(record, result.outDir))
  }
  const summary = reportPath ? 'Document written' : 'Record loaded'
  tell({ stage: 'report', status: 'done', progress: 1, summary })
  // A cancelled analysis ends as "error" for listeners, yet the call still returns its partial
  // record with "cancelled" set.
  tell({ stage: 'pipeline', status: result.cancelled ? 'error' : 'done' })
  return {
    ...result,
    record,
    analysis: record.analysis,
    keptPath: result.keptPath ?? null,
    reportPath,
    cancelled: Boolean(result.cancelled),
    warnings: result.warnings ?? [],
  }
}

async function analyse(
  options: AnalyseOptions,
  preset: AnalysisPreset,
  tell: (event: AnalysisEvent) => void,
): Promise<AnalysisAnswer> {
  // Callbacks, the signal and what is handled on this side are taken out; whatever else the
  // options hold goes to the host as it is, with the preset filled in.
  const { sourcePath, timeOffset_s, loadsSpeech, writeReport, onEvent, onLog, signal, ...asked } = options
  // Text such as "2.5" becomes 2.5; a missing or unreadable offset becomes NaN, which like 0 is
  // falsy and leaves the field out of the request.
  const offset = Number(timeOffset_s)
  const request = { ...asked, source: sourcePath, preset, ...(offset && { timeOffset_s: offset }) }
  tell({ stage: 'analyze', status: 'running', progress: 0, summary: 'Starting analysis…' })
  try {
    const result = await runJob(
      'vdm2',
      options,
      ({ stage, status, progress, overall, summary }) =>
        tell({
          stage: 'analyze',
          status: 'running',
          ...(isNumber(overall) && { progress: overall }),
          summary: summary || stage,
          engineStage: stage,
          engineStatus: status,
          engineProgress: progress,
        }),
      (jobId) => analysisBridge().analyze({ jobId, ...request }),
    )
    const seconds = result.summary?.elapsed_s ?? '?'
    tell({
      stage: 'analyze',
      status: result.cancelled ? 'error' : 'done',
      progress: 1,
      summary: result.cancelled
        ? 'Cancelled — partial results were saved'
        : `Analysis complete in ${seconds}s`,
    })
    return result
  } catch (error) {
    // Listeners learn of the failure from the event, the caller from the error thrown again.
    tell({ stage: 'analyze', status: 'error', error: messageOf(error) })
    throw error
  }
}
