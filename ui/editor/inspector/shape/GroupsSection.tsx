/*
 * Shows the groups stored in a shape's contents as small cards with position, scale, rotation and
 * number of items. The values are for reading; the one edit is removal, which writes a shortened
 * copy of the list back.
 */
import { SearchableSection } from '@/ui/editor/kit'
import { SmallIconButton } from '@/ui/shell/kit'
import { useShape } from './useShape'

interface ShapeGroup {
  id?: string
  name?: string
  transform?: { posX?: number; posY?: number; scaleX?: number; rotation?: number }
  contents?: unknown[]
}

/** Groups that came with a shape from elsewhere. */
export function GroupsSection() {
  const { props, write } = useShape()
  // The check covers just that this is a list. The shape of its entries is taken on trust, which
  // is why all fields are optional.
  const groups = (Array.isArray(props.contents) ? props.contents : []) as ShapeGroup[]
  // Without groups the whole section is absent, title included.
  if (!groups.length) return null
  return (
    <SearchableSection title="Gruppen" icon="folder" badge={groups.length}>
      {groups.map(({ id, name, transform, contents }, index) => {
        // Unnamed groups are numbered by position, so "Group 2" turns into "Group 1" once the
        // first is removed.
        const title = name || `Group ${index + 1}`
        // The fallback is for missing values: no scale reads 100, a stored 0 stays 0, and 12.6
        // shows as 13.
        const round = (value: number | undefined, fallback = 0) => Math.round(value ?? fallback)
        return (
          <article key={id ?? index} aria-label={title} className="rounded-lg bg-surface-2 px-2.5 py-1.5">
            <header className="flex items-center">
              <h4 className="min-w-0 flex-1 truncate font-medium text-xs">{title}</h4>
              <SmallIconButton
                icon="close"
                title={`${title} entfernen`}
                onClick={() => write('contents', groups.toSpliced(index, 1))}
              />
            </header>
            {transform && (
              <p className="whitespace-pre-line text-[11px] text-muted leading-4">
                {`Pos: ${round(transform.posX)}, ${round(transform.posY)}
                Scale: ${round(transform.scaleX, 100)}%
                Rot: ${round(transform.rotation)}°
                Items: ${contents?.length ?? 0}`.replace(/\n\s+/g, '\n')}
              </p>
            )}
          </article>
        )
      })}
    </SearchableSection>
  )
}
