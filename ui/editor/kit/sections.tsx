/*
 * Draws panel sections with a header that can fold them. The header only shows the state and
 * reports clicks; the section owns whether it is open, remembers it by title in a map shared
 * across the module, and lets a caller override it through a prop. A section that cannot fold
 * stays open.
 */
import { type ReactNode, useState } from 'react'
import { alone, Icon, IconButton, PlainButton, useOneStop } from '@/ui/shell/kit'

interface SectionHeaderProps {
  title: ReactNode
  icon?: string
  /**
   * Takes the place of the dot for changes; null, undefined and an empty string count as no badge,
   * while 0 is shown.
   */
  badge?: ReactNode
  hasChanges?: boolean
  collapsible?: boolean
  isOpen?: boolean
  onToggle?: () => void
  onReset?: () => void
  actions?: ReactNode
  className?: string
}

export function SectionHeader({
  title,
  icon,
  badge,
  hasChanges = false,
  collapsible = true,
  isOpen = true,
  onToggle,
  onReset,
  actions,
  className = '',
}: SectionHeaderProps) {
  const caption = (
    <>
      {collapsible && (
        <Icon name={isOpen ? 'expand_more' : 'chevron_right'} size={16} className="shrink-0 text-muted" />
      )}
      {icon && <Icon name={icon} size={16} className="shrink-0 text-muted" />}
      <span className="truncate font-medium text-xs">{title}</span>
      {badge != null && badge !== '' ? (
        <span className="rounded-full bg-surface-3 px-1.5 text-[11px] text-muted leading-4">{badge}</span>
      ) : (
        hasChanges && <span className="size-1.5 shrink-0 rounded-full bg-accent" />
      )}
    </>
  )
  const captionClass = 'flex min-w-0 flex-auto items-center gap-1.5 text-left'
  return (
    // Actions that would cut the title off get a line of their own.
    <div className={`flex min-h-7 flex-wrap items-center gap-x-1 ${className}`}>
      {collapsible ? (
        <PlainButton aria-expanded={isOpen} onClick={onToggle} className={`${captionClass} h-7`}>
          {caption}
        </PlainButton>
      ) : (
        <div className={captionClass}>{caption}</div>
      )}
      <div className="ml-auto flex min-w-0 items-center gap-1 empty:hidden">
        {actions}
        {onReset && hasChanges && (
          <IconButton icon="restart_alt" size="xs" title="Zurücksetzen" onClick={alone(() => onReset())} />
        )}
      </div>
    </div>
  )
}

export interface CollapsibleSectionProps extends Omit<SectionHeaderProps, 'isOpen' | 'onToggle'> {
  children?: ReactNode
  defaultOpen?: boolean
  /**
   * When given, it decides and header clicks change nothing; the section's own state is kept for
   * when it is gone again, as after a search.
   */
  open?: boolean
}

/** By their titles: whoever goes from clip to clip or panel to panel finds them as they have left them. */
const leftOpen = new Map<ReactNode, boolean>()

export function CollapsibleSection(props: CollapsibleSectionProps) {
  const { children, defaultOpen = true, open, className = '', ...header } = props
  // Only the first render uses what the map holds, so a section already on screen doesn't follow
  // another of the same title. Titles that are strings are matched by value, elements by identity.
  const [ownOpen, setOwnOpen] = useState(leftOpen.get(header.title) ?? defaultOpen)
  const controls = useOneStop()
  const isOpen = header.collapsible === false || (open ?? ownOpen)
  // Keeps an empty box with its margin from being drawn when the children are null, undefined or
  // false.
  const hasBody = children != null && children !== false
  const toggle = () => {
    if (open !== undefined) return
    // The map outlives this component, and the state makes it draw again; both are needed.
    leftOpen.set(header.title, !isOpen)
    setOwnOpen(!isOpen)
  }
  return (
    <section ref={controls} className={`border-line border-b py-2 last:border-b-0 ${className}`}>
      <SectionHeader {...header} isOpen={isOpen} onToggle={toggle} />
      {isOpen && hasBody && <div className="mt-2 flex flex-col gap-2">{children}</div>}
    </section>
  )
}

/** Always open; its header is no button. */
export const StaticSection = (
  props: Omit<CollapsibleSectionProps, 'collapsible' | 'open' | 'defaultOpen'>,
) => <CollapsibleSection {...props} collapsible={false} />
