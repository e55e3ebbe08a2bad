import { useEffect, useRef, useState } from 'react'
import { filePathOf } from '@/common/media/address'
import { CheckRow, reversedCopy } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { Modal, ProgressBar, SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { useClip } from '../panel/ClipContext'

/** A job that ends at once would only flicker. */
const SHOWN_AT_LEAST_MS = 600

interface Job {
  id: string
  /** Percent. */
  progress: number
}

/** Lets a clip run backwards: it plays a copy of its stretch that the host makes. */
export function ReverseRow() {
  const { clip } = useClip()
  const { dispatch } = useEditor()
  const folder = useEditorView((view) => view.currentProjectPath)
  const media = useEditorSelector((state) => state.media.find(({ id }) => id === clip.mediaId))
  const [job, setJob] = useState<Job | null>(null)
  const followed = useRef<string | null>(null)
  const api = globalThis.desktopApi?.reverseClip
  const source = filePathOf(media?.path ?? media?.url)

  useEffect(
    () =>
      api?.onProgress(({ jobId, progress }) => {
        if (followed.current === jobId) setJob({ id: jobId, progress })
      }),
    [api],
  )
  const cancel = () => {
    if (followed.current) void api?.cancel(followed.current)
    followed.current = null
    setJob(null)
  }
  useEffect(() => () => void (followed.current && api?.cancel(followed.current)), [api])

  if (!api || !media || !source || !folder) return null

  const reverse = async () => {
    const id = `reverse-${clip.id}-${Date.now()}`
    const started = performance.now()
    followed.current = id
    setJob({ id, progress: 0 })
    try {
      const payload = await reversedCopy(clip, media, folder, id)
      const left = SHOWN_AT_LEAST_MS - (performance.now() - started)
      if (left > 0) await new Promise((resolve) => setTimeout(resolve, left))
      if (followed.current === id) dispatch({ type: 'UPDATE_CLIP_REVERSED', payload })
    } catch (error) {
      if (followed.current === id)
        globalToast.error(`Der Clip konnte nicht umgekehrt werden: ${(error as Error).message}`)
    }
    if (followed.current !== id) return
    followed.current = null
    setJob(null)
  }

  return (
    <>
      <CheckRow
        label="Rückwärts"
        checked={Boolean(clip.isReversed)}
        onChange={(isReversed) =>
          isReversed
            ? void reverse()
            : dispatch({ type: 'UPDATE_CLIP_REVERSED', payload: { clipId: clip.id, isReversed } })
        }
      />
      {job && (
        <Modal variant="plain" width={320} title="Clip wird umgekehrt…" dismissible={false} busy>
          <div className="flex flex-col gap-3">
            <ProgressBar value={job.progress / 100} label="Clip wird umgekehrt" />
            <div className="flex items-center justify-between">
              <span className="text-muted text-xs tabular-nums">{Math.round(job.progress)}%</span>
              <SmallButton onClick={cancel}>Abbrechen</SmallButton>
            </div>
          </div>
        </Modal>
      )}
    </>
  )
}
