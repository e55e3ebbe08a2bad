import { messageOf } from '@/common/basics'
import { type AnalysisOrder, analyseForUpload, type UploadAnalysis } from '@/making/analysis'
import type { ProFile } from '@/making/runs'
import { howFar, isStop, type RunChat } from '../progress'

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
  { clip, running, each, done: label, detail, optional, order }: Look,
  chat: RunChat,
): Promise<UploadAnalysis[] | null> {
  const { signal } = chat
  const statusText = `${running} läuft…`
  chat.label(statusText)
  const { patch, done, failed } = chat.analysis({ engine: 'VDM2', clip, statusText })
  const analyses: UploadAnalysis[] = []
  try {
    for (const [index, file] of files.entries())
      analyses.push(
        await analyseForUpload(file, {
          label: 'target',
          signal,
          order,
          onProgress(news) {
            const what = each ? `${each} ${index + 1}/${files.length}` : running
            const text = `${what} — ${howFar(news)}`
            chat.label(text)
            patch({ statusText: text })
          },
        }),
      )
    done(label, [detail])
    return analyses
  } catch (error) {
    failed(error, label, [messageOf(error), ...(optional ? [optional] : [])])
    if (!optional || isStop(error, signal)) throw error
    console.warn(`[ProPipeline] ${running} failed:`, messageOf(error))
    return null
  } finally {
    chat.label('')
  }
}
