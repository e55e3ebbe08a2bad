export const STYLE_CATEGORIES = [
  { id: 'realfilm', label: 'Realfilm' },
  { id: 'genre', label: 'Look & Welt' },
  { id: 'retro', label: 'Retro & Analog' },
  { id: 'animation', label: 'Animation' },
  { id: 'illustration', label: 'Illustration' },
  { id: 'art', label: 'Kunst' },
  { id: 'graphic', label: 'Grafik & Motion' },
] as const
type StyleCategoryId = (typeof STYLE_CATEGORIES)[number]['id']

/** How everything in a video looks, in the words that models are trained on. */
export interface StyleLook {
  look: string
  palette: string[]
  camera: string
  grade: string
  /** What must not be drawn. */
  negative: string
}

/** From what a style's picture is drawn. */
interface StylePreviewRecipe {
  /** Ground, accent and main shapes. */
  colors: readonly [string, string, string]
  scene: string
  pattern: string
}

export interface VideoStyle {
  id: string
  label: string
  category: StyleCategoryId
  /** What it looks like, for whoever chooses. */
  hint: string
  bible: StyleLook
  preview: StylePreviewRecipe
  /** Engines that suit it, the best first. */
  prefer: readonly string[]
}

interface Row extends Pick<VideoStyle, 'hint'>, Omit<StyleLook, 'palette'> {
  /** Ground, accent, main shapes; then scene and pattern. */
  preview: readonly [string, string, string, scene: string, pattern: string]
  prefer?: readonly string[]
  palette: string
}

const NEVER = 'text, captions, watermark, logo, deformed hands, extra limbs'

export const stylesOf =
  (category: StyleCategoryId) =>
  (id: string, label: string, row: Row): VideoStyle => {
    const { hint, look, palette, camera, grade, negative, prefer = [] } = row
    const [ground, accent, main, scene, pattern] = row.preview
    return {
      id,
      label,
      category,
      hint,
      prefer,
      bible: { look, palette: palette.split(', '), camera, grade, negative: `${negative}, ${NEVER}` },
      preview: { colors: [ground, accent, main], scene, pattern },
    }
  }
