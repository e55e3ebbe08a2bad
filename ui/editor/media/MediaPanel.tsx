/*
 * Draws the media side of the editor: a column of tab buttons grouped by source, the content of
 * the open tab, and the import status below. The tab list joins two built-in tabs with contributed
 * ones, and activeId decides which content is visible. The search text is held here and passed to
 * the tabs, so it survives a change of tab. A media item highlighted in the editor state brings
 * the pool tab forward, where MediaTab then shows it.
 */
import { Fragment, useEffect, useState } from 'react'
import { contributed, type MediaPanelTab } from '@/ui/editor/features'
import { PanelGuard } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { cx, Icon, PlainButton, useOneStop } from '@/ui/shell/kit'
import { stopSound } from './cards/audioPlayer'
import { EffectsTab } from './effects/EffectsTab'
import { useMenuImport } from './hostEvents'
import { ImportStatus } from './import/ImportStatus'
import { MediaTab } from './MediaTab'
import { EFFECTS, GROUPS, POOL } from './sources'

const OWN_TABS: readonly MediaPanelTab[] = [
  { ...POOL, Content: MediaTab },
  { ...EFFECTS, Content: EffectsTab },
]

export function MediaInputPanel() {
  useMenuImport()
  const sources = useOneStop()
  // The initializer runs on the first render only, so the list and its order stay fixed until the
  // panel is mounted again.
  const [tabs] = useState(() => [...OWN_TABS, ...contributed('mediaTabs')])
  const [activeId, setActiveId] = useState(POOL.id)
  // One text for all tabs that search.
  const [search, setSearch] = useState('')
  const revealedId = useEditorSelector((state) => state.highlightedMediaId)
  useEffect(() => {
    // Clearing the highlight leaves the open tab alone. Since the effect depends on the id, the
    // user can switch away again while the same item stays highlighted.
    if (revealedId) setActiveId(POOL.id)
  }, [revealedId])
  return (
    <div className="@container flex h-full min-h-0">
      {tabs.length > 1 && (
        // In a narrow panel the icons leave the room to the media.
        <nav
          ref={sources}
          aria-label="Medienquellen"
          className="w-36 shrink-0 overflow-x-hidden overflow-y-auto border-line border-r p-1 @max-[23.5rem]:w-10"
        >
          {GROUPS.map((group) => (
            <Fragment key={group.heading}>
              {group.heading && tabs.some((tab) => tab.group === group.id) && (
                <h3 className="px-2 pt-3 pb-1 text-[11px] text-muted @max-[23.5rem]:invisible @max-[23.5rem]:h-4 @max-[23.5rem]:p-0">
                  {group.heading}
                </h3>
              )}
              {tabs
                .filter((tab) => tab.group === group.id)
                .map(({ id, label, icon }) => (
                  <PlainButton
                    key={id}
                    title={label}
                    aria-current={id === activeId}
                    onClick={() => {
                      // This also runs on a click on the tab that is already open.
                      stopSound()
                      setActiveId(id)
                    }}
                    className={cx(
                      'flex h-7 w-full items-center gap-2 rounded-md pr-1 pl-2 text-xs @max-[23.5rem]:px-1',
                      id === activeId
                        ? 'bg-accent/15 text-accent'
                        : 'text-muted hover:bg-text/5 hover:text-text',
                    )}
                  >
                    <Icon name={icon} size={16} />
                    <span className="truncate @max-[23.5rem]:sr-only">{label}</span>
                  </PlainButton>
                ))}
            </Fragment>
          ))}
        </nav>
      )}
      <div className="flex min-w-0 flex-1 flex-col">
        {tabs.map(({ id, Content }) => {
          // The pool stays in place, with its selection, view and scroll position.
          if (id !== activeId && id !== POOL.id) return null
          // hidden keeps the pool mounted but out of sight, while other tabs lose their local
          // state when left. A new attempt value changes the key, so Content starts again with
          // fresh state.
          return (
            <div key={id} hidden={id !== activeId} className="min-h-0 flex-1">
              <PanelGuard name={id}>
                {(attempt) => <Content key={attempt} search={search} onSearch={setSearch} />}
              </PanelGuard>
            </div>
          )
        })}
        <ImportStatus />
      </div>
    </div>
  )
}
