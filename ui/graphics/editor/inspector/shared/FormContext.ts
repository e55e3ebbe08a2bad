import { createContext } from 'react'
import type { FrameRate } from '@/common/graphics'
import { useNeeded } from '@/ui/shell/kit'
import type { GraphicEditor } from '../../editing'

/** What the lines of a form need besides their value. */
export interface Form extends Pick<GraphicEditor, 'run' | 'can' | 'getDoc'> {
  compId: string
  fps: FrameRate
  seekTicks: (ticks: number) => void
  locked: boolean
}

export const FormContext = createContext<Form | null>(null)

export const useForm = () => useNeeded(FormContext, 'no form around')
