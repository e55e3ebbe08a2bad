import type { CSSProperties } from 'react'
import type { Transition } from '@/common/project'
import type { TransitionParams } from '@/common/transitions'
import type { TransitionFilterSpec } from '../filters'

/** What a transition does to the frame-sized layer of one of its two clips. */
export type PictureMove = Pick<CSSProperties, 'opacity' | 'transform' | 'clipPath' | 'filter'>

/** Something laid over both clips. */
interface CoverLayer {
  background: string
  opacity: number
}

/** One moment of a transition; a clip without a move is not seen. */
export interface CutPainting {
  from: PictureMove | null
  to: PictureMove | null
  /**
   * Both are shares of one picture and are added up, so that nothing behind them shines through. Otherwise the leaving
   * clip lies in front.
   */
  isLayered?: boolean
  /** A colour that the whole picture turns to. */
  dip?: { color: 'black' | 'white'; amount: number }
  covers?: CoverLayer[]
  /** A pixel filter over both clips together, unless their own moves name it. */
  filter?: TransitionFilterSpec
}

export interface CutMoment extends TransitionParams {
  /** 0 all of the leaving clip, 1 all of the coming one. */
  p: number
  frame: { width: number; height: number }
  transition: Transition
  filterId: string
  /** Counts the pictures of effects that change from frame to frame. */
  beat: number
}

export type CutPainter = (moment: CutMoment) => CutPainting
