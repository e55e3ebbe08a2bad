import { recordIn } from '@/common/basics'
import type { StyleBible } from '../records'
import { cleanList, memberOf, textOf } from '../words/values'

export const EMPTY_STYLE: StyleBible = { look: '', palette: [], camera: '', grade: '', negative: '' }

/** The look as the model wrote it; what it left out comes from the chosen style. */
export function parseStyleBible(raw: unknown, fallback: Partial<StyleBible> = {}): StyleBible {
  const item = recordIn(raw)
  const palette = cleanList(memberOf(item, 'palette', 'colors'), 6, 60)
  return {
    look: textOf(item, ['look', 'style'], 400) || fallback.look || '',
    palette: palette.length > 0 ? palette : [...(fallback.palette ?? [])],
    camera: textOf(item, ['camera'], 300) || fallback.camera || '',
    grade: textOf(item, ['grade', 'color_grade'], 300) || fallback.grade || '',
    negative: textOf(item, ['negative', 'negative_prompt'], 400) || fallback.negative || '',
  }
}
