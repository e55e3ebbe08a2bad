/*
 * Describes a ready-made shape as plain data: texts to list and find it by, its outline and fill,
 * and optional stroke, trim, repeater and path modifiers. Suggested keyframes and expressions
 * stand apart from the default props, and both may be missing.
 */
import type { ClipFill, ClipRepeater, ClipShape, PathModifierEntry } from '@/common/graphics'
import type { ClipExpression, Keyframe } from '@/common/project'

export type ShapeCategory = 'basic' | 'decoration' | 'callout' | 'frame' | 'divider' | 'particle'

export interface ShapePreset {
  id: string
  name: string
  /** Their names are English; whoever looks for a star in German finds it too. */
  german: string
  description: string
  category: ShapeCategory
  shape: ClipShape
  fill: ClipFill
  stroke?: { color: string; width: number; lineCap?: string; lineJoin?: string }
  trimPaths?: { start: number; end: number; offset: number }
  repeater?: ClipRepeater & { offset?: number }
  modifiers?: PathModifierEntry[]
  defaultProps: Record<string, unknown>
  suggestedKeyframes?: Record<string, Keyframe[]>
  suggestedExpressions?: Record<string, ClipExpression>
}
