import { MAIN_COMPOSITION_ID } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'

/** One tab for each open composition; nothing while only one is open. */
export function CompositionTabs() {
  const { dispatch } = useEditor()
  const active = useEditorSelector((state) => state.activeCompositionId)
  const open = useEditorSelector(
    (state) =>
      state.openCompositionIds.flatMap((id) => {
        const composition = state.compositions.find((candidate) => candidate.id === id)
        return composition ? [`${id}\n${composition.name}`] : []
      }),
    shallowEqual,
  )
  if (open.length < 2) return null
  return (
    <div
      role="tablist"
      data-scrolls
      className="flex h-7 shrink-0 gap-px overflow-x-auto border-b border-line"
    >
      {open.map((entry) => {
        const [id, name] = entry.split('\n') as [string, string]
        const payload = { compositionId: id }
        return (
          <div
            key={id}
            className={cx(
              'group/tab flex items-center gap-1 pr-1 pl-3 text-[12px]',
              id === active ? 'bg-surface-3 text-text' : 'text-muted hover:text-text',
            )}
          >
            <PlainButton
              role="tab"
              aria-selected={id === active}
              onClick={() => dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload })}
              className="h-full max-w-[120px] truncate"
            >
              {name}
            </PlainButton>
            {id !== MAIN_COMPOSITION_ID && (
              <PlainButton
                title="Tab schließen"
                aria-label={`${name} schließen`}
                onClick={() => dispatch({ type: 'CLOSE_COMPOSITION_TAB', payload })}
                className="flex rounded opacity-0 group-hover/tab:opacity-100 hover:bg-text/10 focus-visible:opacity-100"
              >
                <Icon name="close" size={13} />
              </PlainButton>
            )}
          </div>
        )
      })}
    </div>
  )
}
