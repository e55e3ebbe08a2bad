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

interface Drawing<Params> {
  /** Layers over the composed picture. */
  draw?(params: Params, moment: LookMoment): ReactNode
  /**
   * Parts of a filter for the composed picture. Layers over it can change its colours, but while it is shown in
   * another size they find its places wrong.
   */
  filter?(params: Params, moment: LookMoment): ReactNode
  /** Moves the composed picture itself. */
  camera?(params: Params, moment: LookMoment): string
  /** How many earlier pictures of moving clips shine through, and how strongly each. */
  trail?(params: Params): { count: number; strength: number }
}

/** A look that is laid over the film for a while. The same moment always looks the same. */
export interface Look extends Drawing<LookParams> {
  id: string
  name: string
  category: LookCategory
  defaults: LookParams
}

type Wide<Value> = Value extends number ? number : Value extends boolean ? boolean : string
type Values<Defaults> = { [Name in keyof Defaults]: Wide<Defaults[Name]> }

export const look = <Defaults extends LookParams>(
  id: string,
  name: string,
  category: LookCategory,
  own: { defaults: Defaults } & Drawing<Values<Defaults>>,
) => ({ id, name, category, ...own }) as Look
