import { useContext } from 'react'
import { CollapsibleSection, type CollapsibleSectionProps } from '../sections'
import { InspectorSearchContext, matchesSearch } from './search'

/** A section that shows, opened, only while it matches the inspector's search. */
export function SearchableSection(props: CollapsibleSectionProps) {
  const search = useContext(InspectorSearchContext)
  if (!search.trim()) return <CollapsibleSection {...props} />
  return matchesSearch(search, props.title, props.children) ? <CollapsibleSection {...props} open /> : null
}

export const FixedSection = (props: Omit<CollapsibleSectionProps, 'collapsible'>) => (
  <SearchableSection {...props} collapsible={false} />
)
