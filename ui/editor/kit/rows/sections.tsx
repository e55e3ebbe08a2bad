import { createContext, isValidElement, type ReactNode, useContext } from 'react'
import { CollapsibleSection, type CollapsibleSectionProps } from '../sections'

/** The inspector's search text; sections that don't match it hide. */
export const InspectorSearchContext = createContext('')

interface Shown {
  /** Above its rows. */
  note?: string | false
  /** By which it is found; where it holds several, those of each, begun by its title. */
  words: string | readonly string[]
}

/** How the inspector shows a section. */
export const SectionContext = createContext<Shown>({ words: '' })

const MAX_DEPTH = 6

type TextProps = { label?: unknown; title?: unknown; placeholder?: unknown; children?: ReactNode }

/** The words that a piece of the screen shows, as far as they can be told without drawing it. */
function collectSearchText(node: ReactNode, depth = 0): string[] {
  if (depth > MAX_DEPTH) return []
  if (typeof node === 'string' || typeof node === 'number') return [String(node)]
  if (Array.isArray(node)) return node.flatMap((child) => collectSearchText(child, depth))
  if (!isValidElement<TextProps>(node)) return []
  const { label, title, placeholder, children } = node.props
  const own = [label, title, placeholder].filter(
    (text) => typeof text === 'string' || typeof text === 'number',
  )
  return [...own.map(String), ...collectSearchText(children, depth + 1)]
}

export function matchesSearch(
  search: string,
  title: ReactNode,
  content: ReactNode,
  words: Shown['words'] = '',
): boolean {
  const name = typeof title === 'string' ? title : ''
  const own = typeof words === 'string' ? words : words.find((one) => one.startsWith(name))
  const text = [name, own, ...collectSearchText(content)].join(' ').toLowerCase()
  return search
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word))
}

/** Whether what is changed in the sections is changed of several clips. */
export const IsForMany = createContext(false)

/** Says of a part of a section that it works on the shown clip alone, while others are chosen too. */
export const OfOneNote = ({ children }: { children: string }) =>
  useContext(IsForMany) && <p className="text-[11px] text-muted">{children}</p>

/** A section that shows, opened, only while it matches the inspector's search. */
export function SearchableSection({ children, ...rest }: CollapsibleSectionProps) {
  const search = useContext(InspectorSearchContext).trim()
  const { note, words } = useContext(SectionContext)
  // Whoever writes in a field goes on in it when the note comes.
  const body = (note || children) && (
    <>
      {note && <p className="text-[11px] text-muted">{note}</p>}
      {children}
    </>
  )
  if (search && !matchesSearch(search, rest.title, body, words)) return null
  return (
    <CollapsibleSection {...rest} {...(search && { open: true })}>
      {body}
    </CollapsibleSection>
  )
}

export const FixedSection = (props: Omit<CollapsibleSectionProps, 'collapsible'>) => (
  <SearchableSection {...props} collapsible={false} />
)
