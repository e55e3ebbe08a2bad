import { clamp, isNumber } from '@/common/basics'
import type { Size } from '@/common/geometry'
import type { EditorState, Point } from '@/common/project'

export const PREVIEW_ZOOM_MIN = 10
export const PREVIEW_ZOOM_MAX = 400
export const PREVIEW_ZOOM_STEPS = [10, 25, 50, 75, 100, 150, 200, 400] as const
export const PAN_ZERO = Object.freeze({ x: 0, y: 0 })

/** How much larger a picture is shown, on each axis. */
export interface Scales {
  x: number
  y: number
}

/**
 * How large a picture stands in a room. Where only a part of a pixel would be left beside it, it fills the room to its
 * edges: lying between two pixels they would be dark in places.
 */
export function scaleToFit(room: Size, picture: Size): Scales {
  const [x, y] = [room.width / picture.width, room.height / picture.height]
  const filling = Math.max(x, y)
  const isFilled = filling * picture.width - room.width < 1 && filling * picture.height - room.height < 1
  const whole = Math.min(x, y)
  return isFilled ? { x, y } : { x: whole, y: whole }
}

type Zoom = 'fit' | number

function normalizePreviewZoom(value: unknown): Zoom {
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return 'fit'
  return Math.round(clamp(value, PREVIEW_ZOOM_MIN, PREVIEW_ZOOM_MAX) * 10) / 10
}

const finite = (value: unknown) => (isNumber(value) ? value : 0)
const normalizePan = (pan: Partial<Point> | null | undefined): Point => ({
  x: finite(pan?.x),
  y: finite(pan?.y),
})

type PreviewZoomPayload = Zoom | { zoom?: Zoom; pan?: Partial<Point> } | null | undefined

export function setPreviewZoom(state: EditorState, payload: PreviewZoomPayload): EditorState {
  const wanted = typeof payload === 'object' && payload !== null ? payload : { zoom: payload ?? 'fit' }
  const zoom = normalizePreviewZoom(wanted.zoom)
  if (zoom === 'fit') {
    const isFit = (state.previewZoom ?? 'fit') === 'fit'
    const isCentred = !state.previewPan || (state.previewPan.x === 0 && state.previewPan.y === 0)
    return isFit && isCentred ? state : { ...state, previewZoom: 'fit', previewPan: PAN_ZERO }
  }
  const pan = 'pan' in wanted && wanted.pan ? normalizePan(wanted.pan) : (state.previewPan ?? PAN_ZERO)
  return { ...state, previewZoom: zoom, previewPan: pan }
}

export function setPreviewPan(state: EditorState, pan: Partial<Point> | null | undefined): EditorState {
  if ((state.previewZoom ?? 'fit') === 'fit') return state
  return { ...state, previewPan: normalizePan(pan) }
}

/** The reducer's entries for the preview's own view. */
export const VIEW_HANDLERS = { SET_PREVIEW_ZOOM: setPreviewZoom, SET_PREVIEW_PAN: setPreviewPan } as const
