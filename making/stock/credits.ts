/*
 * Builds one-line credits for media and gathers them from a batch of editor actions, so that
 * whatever the batch adds or changes can be credited together.
 */
import { type EditorAction, innermost } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import type { StockAttribution } from './types'

type Credited = Pick<MediaItem, 'name' | 'attribution'>

/** Who made a medium and on which terms, in one line; null for the user's own. */
export function creditOf({ name, attribution }: Credited): string | null {
  if (typeof attribution === 'string') return attribution || null
  const { user, license, sourceUrl, userUrl } = (attribution ?? {}) as Partial<StockAttribution>
  const known = [user && `von ${user}`, license, sourceUrl || userUrl].filter(Boolean)
  return known.length > 0 ? [`„${name}“`, ...known].join(', ') : null
}

/**
 * Looks at the action inside any wrapper and takes the whole payload of an addition, but just the
 * updates of a change. Media without a credit drop out, and equal lines appear once, in the order
 * in which they first came up.
 */
export function creditsIn(changes: readonly EditorAction[] = []): string[] {
  const media = changes.map(innermost).flatMap((change) => {
    if (change.type === 'ADD_MEDIA') return [change.payload as Credited]
    return change.type === 'UPDATE_MEDIA' ? [(change.payload as { updates: Credited }).updates] : []
  })
  return [...new Set(media.flatMap((medium) => creditOf(medium) ?? []))]
}
