import { lookUp } from '@/common/basics'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import { normalizeShapeColor } from '../../shapes/color'
import { listed, refuse } from '../input'

const MARKER_COLOR_NAMES: Readonly<Record<string, string>> = {
  gold: '#FFD700',
  yellow: '#FFD700',
  red: '#FF4D4D',
  orange: '#FF9F1A',
  green: '#3DDC84',
  cyan: '#00FFD5',
  blue: '#4D9BFF',
  purple: '#B36BFF',
  pink: '#FF66B2',
  white: '#FFFFFF',
}

export const COLOR_NAMES = listed(Object.keys(MARKER_COLOR_NAMES))

export function resolveMarkerColor(value: unknown): string {
  if (!value) return DEFAULT_MARKER_COLOR
  return (
    lookUp(MARKER_COLOR_NAMES, String(value).trim().toLowerCase()) ??
    normalizeShapeColor(value)?.toUpperCase() ??
    refuse(`color must be a hex value like #FF4D4D or one of ${COLOR_NAMES}`)
  )
}
