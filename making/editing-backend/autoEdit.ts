import { attempt, messageOf } from '@/common/basics'
import { type DuzJob, getProject } from './dashboard'
import { pollJobUntilTerminal } from './jobs'
import { DuzDashboardClientError } from './request'

interface AutoEditResult {
  projectId: string
  outputUrl: string
  /** The backend's project as one of ours; null when that failed. */
  localProject: { path: string; id: string; mode: string; alreadyExisted: boolean } | null
  materializeError: string | null
  downloadName: string
  /** What became of each part of the request. */
  instructionReport: Record<
    'applied' | 'recognizedUnapplied' | 'unrecognizedLines' | 'warnings' | 'featureFlagDisabled',
    unknown[]
  >
}

interface FollowOptions {
  signal?: AbortSignal
  onProgress?(progress: { phase: 'planning' | 'rendering'; job: DuzJob }): void
  /** False leaves the project at the backend. */
  materialize?: boolean
}

const failed = (code: string, message: string) => new DuzDashboardClientError(message, code)
const listIn = (data: Record<string, unknown>, name: string) =>
  Array.isArray(data[name]) ? (data[name] as unknown[]) : []

function fileNameIn(address: string): string {
  const name = address.split('?')[0]!.split('/').at(-1)!
  return attempt(() => decodeURIComponent(name) || 'duz_output.mp4', name)
}

async function takeHome(duzProjectId: string, renderJobId: string, autoEditJobId: string) {
  const api = globalThis.desktopApi?.projectAPI
  if (!api) return { localProject: null, materializeError: null }
  try {
    const answer = await api.materializeDuz({ duzProjectId, renderJobId, autoEditJobId })
    if (!answer.success) throw new Error(answer.error || 'Unbekannter Fehler')
    const { projectPath: path, projectId: id, mode, alreadyExisted, warnings } = answer
    if (warnings.length > 0) console.warn('[duz] materialized with warnings:', warnings)
    return { localProject: { path, id, mode, alreadyExisted }, materializeError: null }
  } catch (error) {
    console.warn('[duz] materialize failed:', messageOf(error))
    return { localProject: null, materializeError: messageOf(error) }
  }
}

/** Follows a film that the editing backend cuts and renders, and makes its project one of ours. */
export async function resolveAutoEditResult(
  autoEditJobId: string,
  { signal, onProgress, materialize = true }: FollowOptions = {},
): Promise<AutoEditResult> {
  const follow = (phase: 'planning' | 'rendering', id: string) =>
    pollJobUntilTerminal(id, { signal, onTick: (job) => onProgress?.({ phase, job }) })
  const edit = await follow('planning', autoEditJobId)
  if (edit.status === 'failed')
    throw failed('AUTO_EDIT_FAILED', edit.error || 'DUZ auto-edit fehlgeschlagen.')
  const data = edit.result_metadata ?? {}
  if (!data.render_job_id)
    throw failed('NO_RENDER_JOB', 'DUZ lieferte keine render_job_id — der Render wurde nicht eingereiht.')
  const [renderJobId, projectId] = [String(data.render_job_id), String(data.project_id)]
  const render = await follow('rendering', renderJobId)
  if (render.status === 'failed') throw failed('RENDER_FAILED', render.error || 'DUZ-Render fehlgeschlagen.')
  const { output_url: outputUrl } = await getProject(projectId, { signal })
  if (!outputUrl)
    throw failed('NO_OUTPUT_URL', 'Render abgeschlossen, aber das Projekt hat keine output_url.')
  const home = materialize
    ? await takeHome(projectId, renderJobId, autoEditJobId)
    : { localProject: null, materializeError: null }
  return {
    projectId,
    outputUrl,
    ...home,
    downloadName: fileNameIn(outputUrl),
    instructionReport: {
      applied: listIn(data, 'instruction_applied_directives'),
      recognizedUnapplied: listIn(data, 'instruction_recognized_unapplied'),
      unrecognizedLines: listIn(data, 'instruction_unrecognized_lines'),
      warnings: listIn(data, 'instruction_warnings'),
      featureFlagDisabled: listIn(data, 'instruction_feature_flag_disabled'),
    },
  }
}
