import type { EditorState, MediaItem } from '@/common/project'
import { offerFormat } from '@/ui/editor/media'
import type { Stage } from '../stage'
import { differingFormat } from './formatCheck'

/** Asks about the format of a film's first medium, or offers that of its first film, which can come behind photos, a title or a song. */
export function askFormat(
  { editor, formatPrompt }: Pick<Stage, 'editor' | 'formatPrompt'>,
  before: EditorState,
  items: readonly MediaItem[],
) {
  const [first] = items
  const format = formatPrompt.get() ?? (first ? differingFormat(before, first) : null)
  formatPrompt.set(format)
  const film = items.find(({ type }) => type === 'video')
  if (!format && film) offerFormat(editor, before, film)
}
