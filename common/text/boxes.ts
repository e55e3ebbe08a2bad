/** Properties of a style sheet, in the spelling of scripts. */
export type CssStyle = Readonly<Record<string, string | number>>

/**
 * The `name` is the German label and `nameEn` the English one; lookups go by `id` alone.
 */
interface TextBoxStyle {
  id: string
  name: string
  nameEn: string
  style: CssStyle
}

/**
 * `currentColor` lets the lines follow the colour of the words they stand beside.
 */
const LINE = '4px solid currentColor'

const box = (id: string, name: string, nameEn: string, style: CssStyle): TextBoxStyle => ({
  id,
  name,
  nameEn,
  style,
})

/**
 * The entry without any style has to stay first, since getTextBoxStyle falls back to whatever is
 * at index 0.
 */
export const TEXT_BOX_STYLES: readonly TextBoxStyle[] = [
  box('none', 'Keiner', 'None', {}),
  box('rounded-rect', 'Abgerundet', 'Rounded', { borderRadius: '8px', padding: '12px 24px' }),
  box('pill', 'Pille', 'Pill', { borderRadius: '999px', padding: '12px 32px' }),
  box('square', 'Quadrat', 'Square', { borderRadius: '0', padding: '16px 24px' }),
  box('rounded-lg', 'Stark abgerundet', 'Large Rounded', { borderRadius: '16px', padding: '16px 28px' }),
  // In the ground's colour: in that of the words it would hide their lower half.
  box('highlight', 'Textmarker', 'Highlight', {
    background: 'linear-gradient(to top, var(--ground) 40%, transparent 40%) 0 0 / 100% 1lh',
  }),
  box('underline', 'Unterstreichung', 'Underline', { borderBottom: LINE, paddingBottom: '4px' }),
  box('bracket-left', 'Klammer links', 'Left Bracket', { borderLeft: LINE, paddingLeft: '16px' }),
  box('bracket-both', 'Klammern', 'Brackets', {
    borderLeft: LINE,
    borderRight: LINE,
    paddingLeft: '16px',
    paddingRight: '16px',
  }),
  box('box-shadow', 'Box Schatten', 'Box Shadow', {
    borderRadius: '4px',
    padding: '12px 20px',
    boxShadow: '0 4px 20px rgba(0,0,0,0.3)',
  }),
]

/**
 * A missing, null or unknown id gets the first entry, so callers need no check of their own.
 */
export const getTextBoxStyle = (id?: string | null): TextBoxStyle =>
  TEXT_BOX_STYLES.find((style) => style.id === id) ?? TEXT_BOX_STYLES[0]!

/**
 * Reads the number that a length begins with: '16px' gives 16. An absent length becomes NaN on the
 * way and so counts as 0.
 */
const pixels = (length: unknown) => Number.parseFloat(String(length)) || 0

/** How much wider a shape is than its text. */
export function textBoxPadding(id?: string | null): number {
  // The second value of the `padding` shorthand is the one for left and right, hence the doubling:
  // 'pill' has '12px 32px' and gives 64. 'bracket-both' has no shorthand and gives 16 + 16 = 32.
  const { padding = '', paddingLeft, paddingRight } = getTextBoxStyle(id).style
  return 2 * pixels(String(padding).split(' ')[1]) + pixels(paddingLeft) + pixels(paddingRight)
}
