import { type ReactNode, useContext } from 'react'
import { FixedSection, InspectorSearchContext } from '@/ui/editor/kit'
import { cardSearchAt } from './cardSearch'

interface CardSectionProps {
  title?: string
  /** The page of animations that it fills. */
  tab: string
  children: (search: string) => ReactNode
}

/** Shows the cards that are searched; all of them when the text is only in the section's own name. */
export function CardSection({ title, tab, children }: CardSectionProps) {
  const search = useContext(InspectorSearchContext)
  const hasCards = cardSearchAt('animation', tab)!.has(search)
  return (
    <InspectorSearchContext value={hasCards ? '' : search}>
      <FixedSection title={title} icon="transitions">
        {children(hasCards ? search : '')}
      </FixedSection>
    </InspectorSearchContext>
  )
}
