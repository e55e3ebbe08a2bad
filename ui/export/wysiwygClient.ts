import { withStop } from '@/common/async'
import { messageOf } from '@/common/basics'
import type {
  ExportProgressEvent,
  WysiwygExportFailure,
  WysiwygExportRequest,
  WysiwygExportSuccess,
} from '@/common/export'

export class WysiwygExportError extends Error {
  override name = 'WysiwygExportError'

  /** `code` is one of the host's, or MOUNT_FAILED, ABORTED or NOT_REGISTERED. */
  constructor(
    message: string,
    readonly code = 'ENCODE_FAILED',
  ) {
    super(message)
  }
}

const api = () => globalThis.desktopApi?.exportAPI

/** Whether this page can render films as the preview shows them. */
export const hasWysiwygEngine = (): boolean => typeof api()?.wysiwyg === 'function'

interface WysiwygExportOptions
  extends Pick<
    WysiwygExportRequest,
    'payload' | 'outputPath' | 'encoder' | 'scaleTo' | 'shards' | 'frameTimeoutMs'
  > {
  onProgress?: (progress: ExportProgressEvent) => void
  signal?: AbortSignal
}

function bridgeFailure(error: unknown): WysiwygExportError {
  const message = messageOf(error)
  return /no handler registered/i.test(message)
    ? new WysiwygExportError(
        'Die Desktop-App wurde aktualisiert, aber noch nicht neu gestartet — bitte die App beenden und neu starten.',
        'NOT_REGISTERED',
      )
    : new WysiwygExportError(message)
}

/** Renders a timeline into a file; fails with a `WysiwygExportError`. */
export async function runWysiwygExport(options: WysiwygExportOptions): Promise<WysiwygExportSuccess> {
  const { payload, encoder = {}, onProgress, signal, ...rest } = options
  const exportAPI = api()
  if (!exportAPI || !hasWysiwygEngine()) {
    throw new WysiwygExportError('Der WYSIWYG-Export ist nur in der Desktop-App verfügbar.', 'MOUNT_FAILED')
  }
  if (signal?.aborted) throw new WysiwygExportError('Export abgebrochen.', 'ABORTED')

  const jobId = `wysiwyg_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`
  const unsubscribe =
    onProgress && exportAPI.onProgress((progress) => progress.jobId === jobId && onProgress(progress))
  const abort = () => exportAPI.abortWysiwyg(jobId).catch(() => {})
  const { width, height, fps } = payload.canvasSettings
  const render = () => exportAPI.wysiwyg({ ...rest, jobId, payload, encoder, width, height, fps })
  const answer = await withStop(signal, abort, render)
    .catch((error) => {
      throw bridgeFailure(error)
    })
    .finally(unsubscribe)
  if (answer?.success) return answer
  const { error, code }: Partial<WysiwygExportFailure> = answer ?? {}
  throw new WysiwygExportError(error || 'Export fehlgeschlagen.', code || undefined)
}
