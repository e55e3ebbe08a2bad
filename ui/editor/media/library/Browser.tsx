/*
 * Gives tabs that browse a collection one frame: a search field, tools, category tabs and a
 * scrolling area for the hits. useLookup keeps the text and the category under the project and the
 * tab, and also returns them as a frame whose names are those of Browser's props, so a tab can
 * spread it there. Browser itself holds nothing but the ref to its scrolling area; paging, errors
 * and hits come in from outside.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { currentProject } from '@/making/world/projects'
import { Button, CategoryTabs, EmptyState, ErrorBanner, SearchField, Spinner } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'

interface BrowserProps {
  label: string
  search: string
  onSearch: (text: string) => void
  placeholder?: string
  categories: readonly { id: string; label: string }[]
  activeId: string
  onCategory: (id: string) => void
  error?: string | null
  /**
   * The button for this stands inside the error block, so it shows only together with an error.
   */
  onRetry?: () => void
  loading?: boolean
  /** No hits, and none on the way. */
  empty?: { icon: string; message: string } | false
  hasMore?: boolean
  /**
   * Its element is rendered only while hasMore is true, so whoever watches the ref must reckon
   * with null.
   */
  sentinel?: RefObject<HTMLDivElement | null>
  /** Between the search and the categories. */
  tools?: ReactNode
  footer?: ReactNode
  children?: ReactNode
}

/** What is looked for in a collection. Who tries a hit in the film finds it again as they left it. */
export function useLookup(label: string, first: string) {
  // Path and label are both part of the key, so neither two projects nor two tabs with different
  // labels share what was typed.
  const place = `${currentProject.get()?.path} ${label}`
  const [search, setSearch] = useKept(`${place} search`, '')
  const [category, setCategory] = useKept(`${place} category`, first)
  const frame = { label, search, onSearch: setSearch, activeId: category, onCategory: setCategory }
  return { search, setSearch, category, setCategory, frame }
}

/** The frame of all tabs that browse a collection. */
export function Browser(props: BrowserProps) {
  // The empty state waits until nothing loads and no error is set. A failed search thus shows its
  // error, and not also that there are no hits.
  const { loading = false, empty = false, error } = props
  const area = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each category begins at its top
  useLayoutEffect(() => void area.current?.scrollTo(0, 0), [props.activeId])
  return (
    <section aria-label={props.label} className="flex h-full min-h-0 flex-col">
      <div className="flex shrink-0 flex-col gap-2 border-line border-b p-2">
        <SearchField
          value={props.search}
          onChange={props.onSearch}
          placeholder={props.placeholder ?? `${props.label} suchen...`}
          wrapper={false}
        />
        {props.tools}
        <CategoryTabs categories={props.categories} activeId={props.activeId} onSelect={props.onCategory} />
      </div>
      <div ref={area} className="@container min-h-0 flex-1 overflow-y-auto p-2">
        {error && (
          <div className="flex flex-col items-center gap-2 pb-2">
            <ErrorBanner error={error} className="self-stretch" />
            {props.onRetry && (
              <Button variant="secondary" onClick={props.onRetry}>
                Nochmal versuchen
              </Button>
            )}
          </div>
        )}
        {props.children}
        {empty && !loading && !error && <EmptyState icon={empty.icon} message={empty.message} />}
        {props.hasMore && <div ref={props.sentinel} className="h-8" />}
        {loading && <Spinner className="h-16!" />}
        {props.footer && <p className="px-1 py-3 text-[11px] text-muted">{props.footer}</p>}
      </div>
    </section>
  )
}

/**
 * The link opens a new window; noopener and noreferrer keep that page from a handle on this window
 * and from learning which page it was opened from.
 */
export const SiteLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <a href={href} target="_blank" rel="noopener noreferrer" className="text-accent hover:underline">
    {children}
  </a>
)

interface KeyNoticeProps {
  icon: string
  heading: string
  text: string
  link: string
  href: string
}

/** What to do when a service has no key. */
export const KeyNotice = ({ icon, heading, text, link, href }: KeyNoticeProps) => (
  <EmptyState icon={icon} message={<strong className="text-text">{heading}</strong>}>
    <p className="mt-1 max-w-72 text-xs">{text}</p>
    <p className="mt-3 text-balance text-xs">
      <SiteLink href={href}>{link}</SiteLink>
    </p>
  </EmptyState>
)
