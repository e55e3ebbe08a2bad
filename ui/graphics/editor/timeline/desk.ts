import { createContext } from 'react'
import type { FrameRate, GraphicCompBody } from '@/common/graphics'
import { useNeeded } from '@/ui/shell/kit'
import type { CanRunGraphicCommand, EditGesture, GraphicEditor, RunGraphicCommand } from '../editing'

/** What every part of the panel needs; the same record until another composition shows. */
export interface TimelineDesk {
  compId: string
  fps: FrameRate
  run: RunGraphicCommand
  /** With the latest document, so that nothing renders again for it. */
  can: CanRunGraphicCommand
  getDoc: GraphicEditor['getDoc']
  getComp: () => GraphicCompBody | null
  /** The panel's own gestures outlive the rows that scroll away. */
  begin: (kind: string) => EditGesture
  seekTicks: (ticks: number) => void
  /** Folds the values of a group up or out. */
  toggleGroup: (uid: string) => void
  openKeyMenu: (at: { x: number; y: number }) => void
}

/** What edits of its layers need. */
export type LayerDesk = Pick<TimelineDesk, 'compId' | 'run' | 'can' | 'getComp'>

export const DeskContext = createContext<TimelineDesk | null>(null)

export const useDesk = () => useNeeded(DeskContext, 'the layer timeline is not around')
