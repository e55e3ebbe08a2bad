/*
 * Passes a run's videos on as they are when they total at most 200 MiB, and otherwise has ffmpeg
 * transcode them side by side. Reference and targets share one list, reference first; names,
 * progress and results keep its order, which lets the end split them again. The first failure
 * stops the remaining jobs and is thrown on once the step's card has told it.
 */
import { desktop } from '@/host/bridge'
import type { ProFile } from '@/making/runs'
import type { RunChat } from '../progress'

const MIB = 1024 * 1024
/** Videos that are no larger together travel as they are. */
const SMALL_BYTES = 200 * MIB

export interface Uploads {
  uploadRef: ProFile | null
  uploadTargets: readonly ProFile[]
}

interface Videos {
  reference: ProFile | null
  targets: readonly ProFile[]
  uploadNames: readonly string[]
}

/** Makes what is too large to travel small. Beside other work it leaves the run's status alone. */
export async function transcodeUploads(
  { reference, targets, uploadNames }: Videos,
  { chat, isAside = false }: { chat: RunChat; isAside?: boolean },
): Promise<Uploads> {
  const nameAt = (index: number) => uploadNames[index] || targets[index]!.name
  const videos = [
    ...(reference ? [{ name: 'Referenz', file: reference }] : []),
    ...targets.map((file, index) => ({ name: nameAt(index), file })),
  ]
  const sizes = (files: readonly { size: number }[]) =>
    files.map(({ size }, index) => `${videos[index]!.name} ${(size / MIB).toFixed(1)} MB`).join(' · ')
  const all = videos.reduce((sum, { file }) => sum + file.size, 0)
  // The total decides, not the single file: 120 + 50 + 50 MiB makes 220 and sends all three
  // through ffmpeg, while exactly 200 passes unchanged.
  if (all <= SMALL_BYTES) {
    const detail = [
      `Videos sind klein genug (${sizes(videos.map(({ file }) => file))}) — kein Transcode nötig.`,
    ]
    chat.card({ role: 'run_step', status: 'done', label: 'Transcode — nicht nötig', detail })
    return { uploadRef: reference, uploadTargets: targets }
  }
  const began = performance.now()
  const { done, failed } = chat.step('Transcode')
  const progress = videos.map(({ name }) => `${name} – wartet…`)
  const tell = () => {
    // The beat also comes beside other work, where the label stays untouched; a long transcode
    // must not pass for a run that hangs.
    chat.watchdog.beat('Transcode')
    if (!isAside) chat.label(`Transcode: ${progress.join(' · ')}`)
  }
  tell()
  // What fails or is stopped ends the others too.
  const stop = new AbortController()
  const signal = AbortSignal.any([chat.signal, stop.signal])
  try {
    const copies = await Promise.all(
      videos.map(async ({ name, file }, index) => {
        const copy = await desktop().ffmpegEncodeAPI.transcodeForAnalysis(
          { inputPath: file.path },
          {
            signal,
            onProgress({ percent, timemark }) {
              progress[index] = `${name} – ${Math.round(percent)}%${timemark ? ` (${timemark})` : ''}`
              tell()
            },
          },
        )
        // A copy lies at another path but keeps the file's name; without a copy the file itself
        // goes on.
        return copy.isCopy ? { name: file.name, path: copy.path, size: copy.size } : file
      }),
    )
    const seconds = ((performance.now() - began) / 1000).toFixed(1)
    done('Transcode', [`Transcode fertig in ${seconds}s · ${sizes(copies)}`])
    return {
      uploadRef: reference ? copies[0]! : null,
      uploadTargets: reference ? copies.slice(1) : copies,
    }
  } catch (error) {
    // Promise.all rejects with the first failure, and the card asks the run's signal, not this
    // one. Stopping the others therefore does not make a real failure read as a cancelled step.
    stop.abort()
    failed(error, 'Transcode')
    throw error
  } finally {
    if (!isAside) chat.label('')
  }
}
