import { createContext, useContext } from 'react'
import type { FrameRate } from '@/common/graphics'
import type { GraphicEditor } from '../../editing'

/** What the lines of a form need besides their value. */
export interface Form extends Pick<GraphicEditor, 'run' | 'can' | 'getDoc'> {
  compId: string
  fps: FrameRate
  seekTicks: (ticks: number) => void
  locked: boolean
}

export const FormContext = createContext<Form | null>(null)

export function useForm(): Form {
  const form = useContext(FormContext)
  if (!form) throw new Error('no form around')
  return form
}
