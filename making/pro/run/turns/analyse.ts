import { messageOf } from '@/common/basics'
import { type AnalysisOrder, analyseForUpload, type UploadAnalysis } from '@/making/analysis'
import type { ProFile } from '@/making/runs'
import { isStop, type RunChat } from '../progress'

interface Look {
  /** Names what is analysed, on its card and in its progress. */
  clip: string
  running: string
  /** Of several: each of them, which is counted. */
  each?: string
  done: string
  detail: string
  /** Why the run goes on without; else a failure ends it. */
  optional?: string
  /** None looks for everything. */
  order?: AnalysisOrder
}

/** Analyses what a run has made or found for itself, with a card that tells how far it is. */
export async function analyseOwn(
  files: readonly ProFile[],
  { clip, running, each, done, detail, optional, order }: Look,
  chat: RunChat,
): Promise<UploadAnalysis[] | null> {
  const { signal } = chat
  const statusText = `${running} läuft…`
  chat.label(statusText)
  const startedAt = Date.now()
  const pending = { role: 'pro_analysis_pending', ephemeral: true, engine: 'VDM2', clip } as const
  const id = chat.card({ ...pending, startedAt, statusText })
  const end = (status: 'done' | 'error', label: string, lines: string[]) =>
    chat.card({ id, role: 'run_step', status, label, detail: lines })
  const analyses: UploadAnalysis[] = []
  try {
    for (const [index, file] of files.entries())
      analyses.push(
        await analyseForUpload(file, {
          label: 'target',
          signal,
          order,
          onProgress({ summary, progress }) {
            const what = each ? `${each} ${index + 1}/${files.length}` : running
            const percent = typeof progress === 'number' ? ` (${Math.round(progress * 100)}%)` : ''
            const text = `${what} — ${summary || 'läuft'}${percent}`
            chat.label(text)
            chat.patch(id, { statusText: text })
          },
        }),
      )
    end('done', done, [detail])
    return analyses
  } catch (error) {
    if (isStop(error, signal)) {
      end('error', `${done} abgebrochen`, [])
      throw error
    }
    end('error', `${done} fehlgeschlagen`, [messageOf(error), ...(optional ? [optional] : [])])
    if (!optional) throw error
    console.warn(`[ProPipeline] ${running} failed:`, messageOf(error))
    return null
  } finally {
    chat.label('')
  }
}
