import type { EditorState } from './editorState'

const sizeIn = (place?: { width?: unknown; height?: unknown } | null) => {
  const [width, height] = [Number(place?.width), Number(place?.height)]
  return width > 0 && height > 0 ? { width, height } : null
}

/** The size of a project's pictures; older projects keep it in fields of their own. */
export const canvasOf = ({
  canvasSettings,
  canvasWidth,
  canvasHeight,
}: Partial<Pick<EditorState, 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>>) =>
  sizeIn(canvasSettings) ??
  sizeIn({ width: canvasWidth, height: canvasHeight }) ?? { width: 1920, height: 1080 }
