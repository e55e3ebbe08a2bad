import { createContext } from 'react'
import type { CompFrame, GraphicCompBody, Vec2 } from '@/common/graphics'
import { useNeeded } from '@/ui/shell/kit'
import type { GestureTransaction, GraphicEditor } from '../editing'
import type { ViewPlace } from '../hit'

export interface OnScreen {
  clientX: number
  clientY: number
}

/** What the tools of the viewport work on: the composition as it shows right now. */
export interface Stage extends Omit<GraphicEditor, 'comp' | 'compId'> {
  comp: GraphicCompBody
  compId: string
  time: number
  place: ViewPlace
  /** Everything that can be picked, evaluated when it is first asked for. */
  frame: CompFrame
  gestures: GestureTransaction
  /** Pixels of the composition within which a press still means a layer. */
  tolerance: number
  lockedIds: ReadonlySet<string>
  toComp(pointer: OnScreen): Vec2
  /** The same for what is drawn anew: on whole pixels, unless the picture shows smaller steps. */
  toPixel(pointer: OnScreen): Vec2
  /** In pixels of the viewport. */
  toScreen(point: Vec2): Vec2
  /** From the pointer to pixels of the viewport. */
  toView(pointer: OnScreen): Vec2
}

export const StageContext = createContext<Stage | null>(null)

export const useStage = () => useNeeded(StageContext, 'useStage must be used within the viewport')
