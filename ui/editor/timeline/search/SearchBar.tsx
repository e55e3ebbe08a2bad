/*
 * Searches the timeline by text and clip type and lets the user step through the hits. The hits
 * are derived from the query and the editor state, while the marked hit is remembered by clip id,
 * with its index as a fallback when the clip drops out. Arrow keys just move the mark; Enter, the
 * step buttons and a click on a row also report the clip through onSelectResult.
 */
import { useMemo, useState } from 'react'
import type { TimelineTrack } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { alone, IconButton, SearchField } from '@/ui/shell/kit'
import { HitList } from './HitList'
import { SEARCH_TYPES, type SearchType, searchTimeline } from './search'

interface Props {
  tracks: readonly TimelineTrack[]
  onSelectResult(clipId: string, startTime: number): void
  onClose(): void
}

export function TimelineSearchBar({ tracks, onSelectResult, onClose }: Props) {
  const [query, setQuery] = useState('')
  const [type, setType] = useState<SearchType>('all')
  // Without a clipId, as after each new search, the first hit is the marked one.
  const [marked, setMarked] = useState<{ at: number; clipId?: string }>({ at: 0 })
  const media = useEditorSelector((state) => state.media)
  const compositions = useEditorSelector((state) => state.compositions)
  const hits = useMemo(
    () => searchTimeline(tracks, query, type, { media, compositions }),
    [tracks, query, type, media, compositions],
  )
  // Becomes -1 once the marked clip is no longer among the hits. Its old index then stands in,
  // held to the last hit: index 4 with four hits left shows the one at 3. Stepping from a lost
  // index 2 goes to 2 forwards and to 1 backwards.
  const found = marked.clipId ? hits.findIndex(({ clipId }) => clipId === marked.clipId) : 0
  const current = found < 0 ? Math.min(marked.at, Math.max(0, hits.length - 1)) : found

  // With five hits, -1 becomes 4 and 5 becomes 0. Without hits the result is NaN, so the keys
  // return early and the step buttons are disabled.
  const wrap = (next: number) => (next + hits.length) % hits.length
  const mark = (at: number) => setMarked({ at, clipId: hits[at]!.clipId })
  // Reports the hit at one index and may mark another. A click passes the index alone, so both are
  // the same.
  const choose = (at: number, next = at) => {
    mark(next)
    onSelectResult(hits[at]!.clipId, hits[at]!.startTime)
  }
  // Where one was deleted lies the next one.
  const chooseStep = (step: 1 | -1) => choose(wrap(found < 0 ? marked.at + Math.min(0, step) : found + step))
  // Shared by the text field and the type menu; whichever changes, the mark goes back to the first
  // hit.
  const lookFor = (text: string, ofType = type) => {
    setQuery(text)
    setType(ofType)
    setMarked({ at: 0 })
  }

  /** Also from what was pressed in it, such as a hit. */
  const onEscape = (event: React.KeyboardEvent) => event.key === 'Escape' && alone(onClose)(event)
  const onKeyDown = (event: React.KeyboardEvent) => {
    const isEnter = event.key === 'Enter' || event.key === 'F3'
    const isArrow = event.key === 'ArrowDown' || event.key === 'ArrowUp'
    if (!isEnter && !isArrow) return
    // Comes before the check for hits, so that F3 does not open the browser's own search when
    // nothing was found.
    event.preventDefault()
    if (!hits.length) return
    // Enter takes the marked hit and marks the one after it, so with hits A, B and C the first
    // press selects A and the second B.
    if (isArrow) mark(wrap(current + (event.key === 'ArrowDown' ? 1 : -1)))
    else if (event.shiftKey) chooseStep(-1)
    else choose(current, wrap(current + 1))
  }

  const stepButton = (icon: string, title: string, step: 1 | -1) => (
    <IconButton size="xs" {...{ icon, title }} disabled={!hits.length} onClick={() => chooseStep(step)} />
  )
  return (
    <search className="shrink-0 border-b border-line bg-surface-2" onKeyDown={onEscape}>
      <div className="flex h-9 items-center gap-1.5 px-2">
        <SearchField
          autoFocus
          value={query}
          placeholder="Clip oder Effekt suchen..."
          label="Timeline durchsuchen"
          onChange={(text) => lookFor(text)}
          onKeyDown={onKeyDown}
          wrapper={false}
          className="w-64"
        />
        <select
          value={type}
          aria-label="Clipart"
          onChange={({ target }) => lookFor(query, target.value as SearchType)}
          className="h-7 rounded-lg bg-surface-3 px-2 text-[12px]"
        >
          {SEARCH_TYPES.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
        <span role="status" className="w-14 text-center text-[12px] text-muted tabular-nums">
          {hits.length ? `${current + 1}/${hits.length}` : 'Keine'}
        </span>
        {stepButton('chevronUp', 'Vorheriges (Shift+Enter)', -1)}
        {stepButton('chevronDown', 'Nächstes (Enter)', 1)}
        <span className="flex-1" />
        <IconButton size="xs" icon="close" title="Schließen (Esc)" onClick={onClose} />
      </div>
      {hits.length > 0 && <HitList hits={hits} current={current} onChoose={choose} />}
    </search>
  )
}
