import { shallowEqual } from '@/common/store'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Icon, PlainButton } from '@/ui/shell/kit'

/** The way down to the open composition; nothing while it is not a nested one. */
export function PrecompBreadcrumbs() {
  const { dispatch } = useEditor()
  const names = useEditorSelector(
    ({ compositions, compositionStack, activeCompositionId }) =>
      [...compositionStack, activeCompositionId].flatMap(
        (id) => compositions.find((composition) => composition.id === id)?.name ?? [],
      ),
    shallowEqual,
  )
  if (names.length < 2) return null
  const closeTo = (index: number) => {
    for (let level = names.length - 1; level > index; level--) dispatch({ type: 'CLOSE_PRECOMP' })
  }
  return (
    <nav
      aria-label="Kompositionen"
      className="flex h-7 shrink-0 items-center gap-1 border-b border-line px-3 text-[12px]"
    >
      {names.map((name, index) => (
        <span key={index} className="flex items-center gap-1">
          {index > 0 && <Icon name="chevron_right" size={14} className="text-muted" />}
          <PlainButton
            disabled={index === names.length - 1}
            onClick={() => closeTo(index)}
            className="max-w-40 truncate rounded px-1 text-muted not-disabled:hover:bg-text/8 not-disabled:hover:text-text disabled:text-accent"
          >
            {name}
          </PlainButton>
        </span>
      ))}
    </nav>
  )
}
