import { isNumber, recordIn, textIn } from '@/common/basics'
import type { PlanGraphic } from '@/common/plan'
import type { OutsideSlot } from '../../plan/ready'

/** A graphic that a plan asks for, and what else the plan knows of it. */
export interface GrafikLine extends PlanGraphic {
  slot?: OutsideSlot
}

/** Joins the lines of a plan with its slots of the same names; a slot without a line is a graphic too. */
export function mergeGraphicSlots(
  lines: readonly PlanGraphic[],
  slots: readonly OutsideSlot[],
): GrafikLine[] {
  const left = new Map(slots.flatMap((slot) => (slot.name ? [[slot.name, slot]] : [])))
  const joined = lines.map((line): GrafikLine => {
    const slot = left.get(line.name)
    if (!slot) return line
    left.delete(line.name)
    return {
      ...line,
      slot,
      description: line.description || textIn(slot.graphic),
      style: line.style || textIn(slot.graphic_look),
    }
  })
  const alone = [...left].flatMap(([name, slot]): GrafikLine[] => {
    const { at_s: atS, seconds } = slot
    if (!isNumber(atS) || !isNumber(seconds) || seconds <= 0) return []
    const description = textIn(slot.graphic) || textIn(slot.query)
    return [
      { name, track: 'Inserts', atS, seconds, description, style: textIn(slot.graphic_look), raw: '', slot },
    ]
  })
  return [...joined, ...alone]
}

export interface Drawing {
  width: number
  height: number
  background: string | null
  /** Shares of the frame; without one, the drawing fills it. */
  box: number[] | null
  script: string
}

const numbersIn = (value: unknown, count: number): number[] | null =>
  Array.isArray(value) && value.length === count && value.every(isNumber) ? value : null

export function drawingOf({ slot }: GrafikLine, canvas: { width: number; height: number }): Drawing {
  const wished = recordIn(slot)
  const [width = 0, height = 0] = numbersIn(wished.graphic_canvas, 2) ?? []
  const size = width > 0 && height > 0 ? { width: Math.round(width), height: Math.round(height) } : canvas
  const background = textIn(wished.graphic_background)
  return {
    width: size.width,
    height: size.height,
    background: /^#[\da-f]{3,8}$/i.test(background) ? background : null,
    box: numbersIn(wished.graphic_box, 4),
    script: textIn(wished.graphic_script),
  }
}

const DRAWN = new Set([
  ...['kind', 'graphic', 'graphic_name', 'graphic_look', 'picture_name'],
  ...['graphic_script', 'graphic_canvas', 'graphic_box', 'graphic_background'],
])

/** The picture that is looked for where nothing could be drawn. */
export function grafikFallbackSlot({ name, slot, description, atS, seconds }: GrafikLine): OutsideSlot {
  const kept = Object.fromEntries(Object.entries(slot ?? { grafik: true }).filter(([key]) => !DRAWN.has(key)))
  return { ...kept, name, query: textIn(slot?.query) || description || name, seconds, at_s: atS }
}
