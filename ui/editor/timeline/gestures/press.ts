/*
 * Turns the tool, the pressed zone and the modifier into the one thing that a press on a clip
 * does. The checks run from the narrowest case to the widest and the first match wins, so their
 * order decides between tools and edges.
 */
import type { ToolMode } from '@/common/project'
import type { GESTURES } from '.'

export type DragMode = 'move' | keyof typeof GESTURES
export type ClipZone = 'body' | 'start' | 'end'

export interface ClipPress {
  tool: ToolMode
  zone: ClipZone
  alt: boolean
  leftHalf: boolean
  /** A neighbour meets the pressed edge. */
  canRoll: boolean
}

export type PressResult = DragMode | 'select' | 'split' | 'selectForward' | 'selectBackward'

const TOOLS_WITHOUT_DRAG: Partial<Record<ToolMode, PressResult>> = {
  razor: 'split',
  trackSelectForward: 'selectForward',
  trackSelectBackward: 'selectBackward',
}

/** What a press on a clip does, by the tool in use and the place of the press. */
export function pressResult({ tool, zone, alt, leftHalf, canRoll }: ClipPress): PressResult {
  const atStart = zone === 'start'
  if (zone !== 'body') {
    if (tool === 'rippleTrim') return atStart ? 'rippleTrimStart' : 'rippleTrimEnd'
    // Asked before the tools without a drag: with alt held, a razor press on an edge that meets a
    // neighbour rolls the cut instead of splitting.
    if ((alt || tool === 'rolling') && canRoll) return atStart ? 'rollLeft' : 'rollRight'
  }
  const withoutDrag = TOOLS_WITHOUT_DRAG[tool]
  if (withoutDrag) return withoutDrag
  if (zone !== 'body') {
    if (tool === 'rateStretch') return atStart ? 'rateStretch_start' : 'rateStretch_end'
    return atStart ? 'trimStart' : 'trimEnd'
  }
  if (tool === 'rippleTrim') return 'select'
  if (tool === 'rateStretch') return leftHalf ? 'rateStretch_start' : 'rateStretch_end'
  if (tool === 'slide') return 'slide'
  // Tools without a case of their own end here, so the rolling tool moves a clip by its body.
  return tool === 'slip' || alt ? 'slip' : 'move'
}
