import { useState } from 'react'
import { fileNameOf } from '@/common/basics'
import { useEditor } from '@/ui/editor/state'
import { useTask } from '@/ui/shell/kit'
import { exportCurrentFrame } from '../currentFrame'

/** Saves the picture under the playhead beside the film. */
export function useFrameExport() {
  const { getState, playhead } = useEditor()
  const [saved, setSaved] = useState<string | null>(null)
  const { busy, error, setError, run } = useTask(
    ({ message }) => `Einzelbild-Export fehlgeschlagen: ${message}`,
  )
  const forget = () => {
    setSaved(null)
    setError('')
  }
  const save = (projectName: string) => {
    forget()
    return run(async () => {
      const path = await exportCurrentFrame({ ...getState(), projectName }, playhead.getTime())
      setSaved(path && fileNameOf(path))
    })
  }
  return { isBusy: busy, saved, error, save, forget }
}
