import { useState } from 'react'
import { messageOf } from '@/common/basics'
import { useEditor } from '@/ui/editor/state'
import { exportCurrentFrame } from '../currentFrame'
import { fileNameOf } from '../fileName'

interface FrameExport {
  isBusy: boolean
  saved: string | null
  error: string | null
}

const NOTHING: FrameExport = { isBusy: false, saved: null, error: null }

/** Saves the picture under the playhead beside the film. */
export function useFrameExport() {
  const { getState, playhead } = useEditor()
  const [frame, setFrame] = useState(NOTHING)
  const save = async (projectName: string) => {
    setFrame({ ...NOTHING, isBusy: true })
    try {
      const path = await exportCurrentFrame({ ...getState(), projectName }, playhead.getTime())
      setFrame({ ...NOTHING, saved: path && fileNameOf(path) })
    } catch (error) {
      setFrame({ ...NOTHING, error: `Einzelbild-Export fehlgeschlagen: ${messageOf(error)}` })
    }
  }
  return { ...frame, save, forget: () => setFrame(NOTHING) }
}
