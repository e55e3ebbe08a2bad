import type { GraphicTool } from '../view'

export interface ToolEntry {
  id: GraphicTool
  label: string
  icon: string
  key?: string
}

/** In the groups of the tools panel. */
export const GRAPHIC_TOOLS: readonly (readonly ToolEntry[])[] = [
  [
    { id: 'select', label: 'Auswahl', icon: 'arrow_selector_tool', key: 'V' },
    { id: 'hand', label: 'Hand', icon: 'pan_tool', key: 'H' },
  ],
  [
    { id: 'rect', label: 'Rechteck', icon: 'rectangle', key: 'Q' },
    { id: 'ellipse', label: 'Ellipse', icon: 'circle', key: 'Q' },
    { id: 'star', label: 'Stern', icon: 'star', key: 'Q' },
    { id: 'polygon', label: 'Polygon', icon: 'pentagon', key: 'Q' },
    { id: 'line', label: 'Linie', icon: 'pen_size_1' },
  ],
  [
    { id: 'pen', label: 'Zeichenstift', icon: 'ink_pen', key: 'P' },
    { id: 'mask', label: 'Maske', icon: 'vignette', key: 'M' },
  ],
  [{ id: 'text', label: 'Text', icon: 'title', key: 'T' }],
]

const ALL = GRAPHIC_TOOLS.flat()

const BUTTON = 28
const EDGE = 9

/** What a row of this width shows; all others belong into its menu. */
export function fittingTools(width: number) {
  const all = EDGE * GRAPHIC_TOOLS.length + BUTTON * ALL.length
  let room = width < all ? width - BUTTON : width
  const hidden: ToolEntry[] = []
  const shown = GRAPHIC_TOOLS.map((group) => {
    room -= EDGE
    return group.filter((tool) => {
      if (hidden.length === 0 && room >= BUTTON) {
        room -= BUTTON
        return true
      }
      hidden.push(tool)
      return false
    })
  }).filter((group) => group.length > 0)
  return { shown, hidden }
}

export const toolLabel = (id: GraphicTool): string | undefined => ALL.find((tool) => tool.id === id)?.label

/** As people press it: the rectangle has the key for itself, Shift leads through all shapes. */
export const toolKey = ({ id, key }: ToolEntry): string | undefined =>
  key === 'Q' && id !== 'rect' ? 'Umschalt+Q' : key

/** The tool that a key takes in hand; the key of the tool in hand puts it away. */
export function toolOfKey(
  press: Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>,
  current: GraphicTool,
): GraphicTool | null {
  if (press.ctrlKey || press.metaKey || press.altKey || !press.code.startsWith('Key')) return null
  const key = press.code.slice(3)
  const found = ALL.filter((tool) => tool.key === key)
  if (found.length === 0) return null
  if (press.shiftKey) {
    if (found.length === 1) return null
    return found[(found.findIndex(({ id }) => id === current) + 1) % found.length]!.id
  }
  const { id } = found[0]!
  return id === current ? 'select' : id
}
