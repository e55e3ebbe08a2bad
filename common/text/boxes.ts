/** Properties of a style sheet, in the spelling of scripts. */
export type CssStyle = Readonly<Record<string, string | number>>

interface TextBoxStyle {
  id: string
  name: string
  nameEn: string
  style: CssStyle
}

const LINE = '4px solid currentColor'

/** The shapes of the box behind a text. */
export const TEXT_BOX_STYLES: readonly TextBoxStyle[] = [
  { id: 'none', name: 'Keiner', nameEn: 'None', style: {} },
  {
    id: 'rounded-rect',
    name: 'Abgerundet',
    nameEn: 'Rounded',
    style: { borderRadius: '8px', padding: '12px 24px' },
  },
  { id: 'pill', name: 'Pille', nameEn: 'Pill', style: { borderRadius: '999px', padding: '12px 32px' } },
  { id: 'square', name: 'Quadrat', nameEn: 'Square', style: { borderRadius: '0', padding: '16px 24px' } },
  {
    id: 'rounded-lg',
    name: 'Stark abgerundet',
    nameEn: 'Large Rounded',
    style: { borderRadius: '16px', padding: '16px 28px' },
  },
  {
    id: 'highlight',
    name: 'Textmarker',
    nameEn: 'Highlight',
    style: { background: 'linear-gradient(to top, currentColor 40%, transparent 40%)' },
  },
  {
    id: 'underline',
    name: 'Unterstreichung',
    nameEn: 'Underline',
    style: { borderBottom: LINE, paddingBottom: '4px' },
  },
  {
    id: 'bracket-left',
    name: 'Klammer links',
    nameEn: 'Left Bracket',
    style: { borderLeft: LINE, paddingLeft: '16px' },
  },
  {
    id: 'bracket-both',
    name: 'Klammern',
    nameEn: 'Brackets',
    style: { borderLeft: LINE, borderRight: LINE, paddingLeft: '16px', paddingRight: '16px' },
  },
  {
    id: 'box-shadow',
    name: 'Box Schatten',
    nameEn: 'Box Shadow',
    style: { borderRadius: '4px', padding: '12px 20px', boxShadow: '0 4px 20px rgba(0,0,0,0.3)' },
  },
]

export const getTextBoxStyle = (id?: string | null): TextBoxStyle =>
  TEXT_BOX_STYLES.find((style) => style.id === id) ?? TEXT_BOX_STYLES[0]!

const pixels = (length: unknown) => Number.parseFloat(String(length)) || 0

/** How much wider a shape is than its text. */
export function textBoxPadding(id?: string | null): number {
  const { padding = '', paddingLeft, paddingRight } = getTextBoxStyle(id).style
  return 2 * pixels(String(padding).split(' ')[1]) + pixels(paddingLeft) + pixels(paddingRight)
}
