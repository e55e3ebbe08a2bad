import type { NormalBox } from '../../framing'
import type { ClipCandidate, InsertSlot, Look } from '../types'

type Boxes = Pick<Look, 'textBox' | 'marks' | 'subjectBox' | 'keepBox'>

export const hasPrintedText = ({ textWords = 0, textBox }: Pick<Look, 'textWords' | 'textBox'>): boolean =>
  textWords > 0 || textBox?.length === 4

/** What should not be seen of a picture: words, logos. */
export const printedBoxes = ({ textBox, marks = [] }: Boxes): NormalBox[] =>
  [...(textBox ? [textBox] : []), ...marks].filter((box) => box.length === 4)

/** What has to be seen of it. */
export const keepBoxFor = ({ keepBox, subjectBox }: Boxes): NormalBox | null => keepBox ?? subjectBox ?? null

/** In pixels; a usual size for what doesn't tell its own. */
export function frameSizeOf({ frameSize, width, height }: ClipCandidate): [width: number, height: number] {
  const w = frameSize?.width || width || 0
  const h = frameSize?.height || height || 0
  return w > 0 && h > 0 ? [w, h] : [1600, 900]
}

export const aspectOf = ({ aspect }: InsertSlot): number => (Number(aspect) > 0 ? Number(aspect) : 0)
export const zoomOf = ({ zoom_pct }: InsertSlot): number => Number(zoom_pct) || 0
