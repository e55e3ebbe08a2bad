import { searchable } from '@/common/basics'
import { styleCategoryLabel, VIDEO_STYLES, type VideoStyle } from '@/common/generation'

export const ALL_STYLES = 'all'

export function findStyles(search: string, category: string): VideoStyle[] {
  const wanted = searchable(search.trim())
  return VIDEO_STYLES.filter((style) => {
    if (category !== ALL_STYLES && style.category !== category) return false
    const { label, hint, bible } = style
    return searchable([label, styleCategoryLabel(style), hint, bible.look].join(' ')).includes(wanted)
  })
}
