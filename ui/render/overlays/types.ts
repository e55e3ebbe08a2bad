import type { ReactNode } from 'react'

export type LookParams = Readonly<Record<string, number | string | boolean>>

/** When and where a look is drawn. */
export interface LookMoment {
  /** Seconds since the clip's start. */
  t: number
  /** How much of the clip has passed, 0 to 1. */
  p: number
  /** In pixels of the film; `dot` is how many of them one of the screen shows, 1 where that is unknown. */
  frame: { width: number; height: number; dot?: number }
  /** Names the look's own filters. */
  id: string
}

export type LookCategory = 'flash' | 'glitch' | 'motion' | 'atmosphere'

/** A look that is laid over the film for a while. The same moment always looks the same. */
export interface Look {
  id: string
  name: string
  category: LookCategory
  defaults: LookParams
  /** Layers over the composed picture. */
  draw?(params: LookParams, moment: LookMoment): ReactNode
  /**
   * Parts of a filter for the composed picture. Layers over it can change its colours, but while it is shown in
   * another size they find its places wrong.
   */
  filter?(params: LookParams, moment: LookMoment): ReactNode
  /** Moves the composed picture itself. */
  camera?(params: LookParams, moment: LookMoment): string
  /** How many earlier pictures of moving clips shine through, and how strongly each. */
  trail?(params: LookParams): { count: number; strength: number }
}

export const look = (
  id: string,
  name: string,
  category: LookCategory,
  own: Omit<Look, 'id' | 'name' | 'category'>,
): Look => ({ id, name, category, ...own })
