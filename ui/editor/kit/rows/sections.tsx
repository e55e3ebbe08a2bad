import { createContext, useContext } from 'react'
import { CollapsibleSection, type CollapsibleSectionProps } from '../sections'
import { InspectorSearchContext, matchesSearch } from './search'

/** What each section says above its rows. */
export const SectionNote = createContext<string | null>(null)

/** Whether what is changed in the sections is changed of several clips. */
export const IsForMany = createContext(false)

/** Says of a part of a section that it works on the shown clip alone, while others are chosen too. */
export const OfOneNote = ({ children }: { children: string }) =>
  useContext(IsForMany) && <p className="text-[11px] text-muted">{children}</p>

/** A section that shows, opened, only while it matches the inspector's search. */
export function SearchableSection({ children, ...rest }: CollapsibleSectionProps) {
  const search = useContext(InspectorSearchContext)
  const note = useContext(SectionNote)
  const noted = (
    <>
      <p className="text-[11px] text-muted">{note}</p>
      {children}
    </>
  )
  const props = { ...rest, children: note ? noted : children }
  if (!search.trim()) return <CollapsibleSection {...props} />
  return matchesSearch(search, props.title, props.children) ? <CollapsibleSection {...props} open /> : null
}

export const FixedSection = (props: Omit<CollapsibleSectionProps, 'collapsible'>) => (
  <SearchableSection {...props} collapsible={false} />
)
