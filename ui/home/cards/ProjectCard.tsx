/*
 * Draws one project as a grid card or a list row and connects it to the shared handlers. The outer
 * component owns what both layouts need: the renaming state, the hidden file input, the context
 * menu and the list of actions. It passes these down as ready parts, so the layouts decide only
 * where things stand. A chosen picture file is turned into a cover first and then goes to the
 * handlers under the project's id.
 */
import { type ChangeEvent, type MouseEvent, memo, type ReactNode, useRef, useState } from 'react'
import { type HomeProjectEntry, placeholderText } from '@/ui/projects'
import { alone, cx, Icon, IconButton, MenuButton, PlainButton, useContextMenu } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { type CardAction, cardActions, inListOrder, type ProjectHandlers } from './actions'
import { Cover } from './Cover'
import { coverFrom } from './coverFrom'
import { NameField } from './NameField'
import { useCloudMark } from './useCloudMark'

/**
 * What both layouts receive. The name is a finished node, either text or the field for renaming,
 * so a layout need not know which.
 */
interface CardParts {
  entry: HomeProjectEntry
  selected: boolean
  name: ReactNode
  actions: CardAction[]
  open: (event: MouseEvent) => void
  openMenu: (event: MouseEvent) => void
}

/**
 * Reads the file chosen in the hidden input and passes it on as a data URL. A cancelled choice
 * ends without a message.
 */
function readPicture(event: ChangeEvent<HTMLInputElement>, onPicture: (dataUrl: string) => void) {
  const [file] = event.target.files ?? []
  // Without this, choosing the same file again would raise no change event. The file is taken out
  // beforehand, because emptying the input also empties its list.
  event.target.value = ''
  if (!file) return
  // The error handler is the second argument of then, so it answers only for a file that could not
  // be read and not for an error thrown by onPicture.
  coverFrom(file).then(onPicture, () =>
    globalToast.error(`„${file.name}“ lässt sich nicht lesen. Nimm ein JPG oder PNG.`),
  )
}

/**
 * With memo a card is drawn again only when a prop changes identity, so the owner should keep the
 * entries and the handlers object stable between renders.
 */
export const ProjectCard = memo(function ProjectCard({
  entry,
  chosenCount,
  viewMode,
  handlers,
}: {
  entry: HomeProjectEntry
  /** Of all that are chosen, where it is one of them. */
  chosenCount: number
  viewMode: 'grid' | 'list'
  handlers: ProjectHandlers
}) {
  const [renaming, setRenaming] = useState(false)
  const picker = useRef<HTMLInputElement>(null)
  // Two actions need this card itself: the name field is its state, and the file dialog opens by a
  // click on its hidden input.
  const own = { startRenaming: () => setRenaming(true), pickPicture: () => picker.current?.click() }
  const actions = cardActions(entry, handlers, own, chosenCount)
  const open = (event: MouseEvent) => {
    // The picture button lies inside the article and both call this. Without the stop, one click
    // on the picture would be handled twice.
    event.stopPropagation()
    // Ctrl, or Cmd on a Mac, adds to the selection instead of opening the project.
    if (event.ctrlKey || event.metaKey) handlers.onSelect(entry.id, true)
    else handlers.onOpen(entry.id)
  }
  // The context menu gets the same actions as the visible buttons, so both ways offer the same
  // choices.
  const { open: openMenu, menu } = useContextMenu(() => actions, {
    label: entry.name,
    width: 210,
  })
  const name = renaming ? (
    <NameField
      name={entry.name}
      onRename={(next) => handlers.onRename(entry.id, next)}
      onClose={() => setRenaming(false)}
    />
  ) : (
    <span className="min-w-0 truncate text-[13px] font-medium" title={entry.name}>
      {entry.name}
    </span>
  )
  // Both layouts take the same props. The renaming state and the file input live outside them and
  // therefore outlast a switch of the view.
  const Card = viewMode === 'grid' ? GridCard : ListRow
  return (
    <>
      <Card {...{ entry, name, actions, open, openMenu }} selected={chosenCount > 0} />
      {menu}
      <input
        ref={picker}
        type="file"
        accept="image/*"
        hidden
        onClick={(event) => event.stopPropagation()}
        onChange={(event) => readPicture(event, (picture) => handlers.onSetThumbnail(entry.id, picture))}
      />
    </>
  )
})

/**
 * The tooltip shows the instruction behind the project, or a general text where that is empty.
 */
const AiBadge = ({ entry }: { entry: HomeProjectEntry }) =>
  entry.aiOrigin ? (
    <span
      title={entry.instruction || 'Mit KI erstellt'}
      className="shrink-0 rounded bg-accent/18 px-1 text-[11px] leading-4 font-semibold text-accent"
    >
      KI
    </span>
  ) : null

function GridCard({ entry, selected, name, actions, open, openMenu }: CardParts) {
  // Missing parts are dropped before joining, so a project with a size but no resolution gets no
  // stray dot.
  const details = [entry.resolution, entry.size].filter(Boolean).join(' · ')
  const cloud = useCloudMark(entry)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the picture is the card's button
    <article
      data-project={entry.id}
      onClick={open}
      onContextMenu={openMenu}
      className="group flex min-w-0 flex-col gap-2 [contain-intrinsic-size:auto_220px] [content-visibility:auto]"
    >
      <PlainButton
        aria-label={`${entry.name} öffnen`}
        aria-pressed={selected}
        onClick={open}
        className={cx(
          'group/picture relative aspect-video w-full overflow-hidden rounded-xl bg-surface-2 outline-none',
          selected ? 'ring-2 ring-accent ring-inset' : 'ring-1 ring-line ring-inset',
        )}
      >
        <Cover entry={entry} fitsUpright iconSize={32} />
        <span
          className={cx(
            // Lines around a card are cut off where only visible cards are drawn.
            'absolute inset-0 rounded-xl ring-accent ring-inset transition-colors group-hover:bg-text/6',
            selected ? 'ring-2' : 'group-focus-visible/picture:ring-2',
          )}
        />
        {cloud && (
          <Badge className="top-2 left-2">
            <Icon name={cloud.icon} size={14} />
            {cloud.text}
          </Badge>
        )}
        {entry.ai && <AiState ai={entry.ai} />}
        {entry.duration && <Badge className="right-2 bottom-2 tabular-nums">{entry.duration}</Badge>}
      </PlainButton>
      <div className="flex min-h-10 items-start gap-1 pl-0.5">
        <div className="flex min-w-0 flex-1 flex-col">
          {name}
          <span className="flex items-center gap-1.5 text-[11px] text-muted">
            <AiBadge entry={entry} />
            <span className="truncate">{details}</span>
          </span>
        </div>
        <MenuButton
          title="Mehr"
          size="xs"
          menuWidth={210}
          entries={actions}
          className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100"
        />
      </div>
    </article>
  )
}

/** What the editing backend does with a project that nobody has imported yet. */
function AiState({ ai }: { ai: NonNullable<HomeProjectEntry['ai']> }) {
  // Only the progress icon spins; the others stand still.
  const { icon, text } = placeholderText(ai)
  return (
    <span className="absolute inset-x-0 bottom-0 flex h-8 items-center justify-center gap-1.5 bg-surface/80 text-xs font-medium text-text tabular-nums">
      <Icon name={icon} size={16} className={icon === 'progress_activity' ? 'animate-spin' : ''} />
      {text}
    </span>
  )
}

/**
 * Sets no position of its own: the caller's class must name the corner, within a parent that is
 * positioned.
 */
const Badge = ({ className, children }: { className: string; children: ReactNode }) => (
  <span
    className={cx(
      'absolute flex h-5 items-center gap-1 rounded bg-surface/80 px-1.5 text-[11px] font-medium text-text',
      className,
    )}
  >
    {children}
  </span>
)

/**
 * The same parts in one line. It has no menu button; the actions stand in the row as icons, in the
 * order that inListOrder gives them.
 */
function ListRow({ entry, selected, name, actions, open, openMenu }: CardParts) {
  // Parts that are empty fall out before the join. The frame rate uses German notation, so 29.97
  // becomes "29,97 fps", and a rate of 0 is left out.
  const details = [
    entry.ai && placeholderText(entry.ai).text,
    entry.size,
    entry.duration,
    entry.resolution,
    entry.fps ? `${entry.fps.toLocaleString('de-DE')} fps` : null,
  ].filter(Boolean)
  const cloud = useCloudMark(entry)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the picture is the row's button
    <article
      data-project={entry.id}
      onClick={open}
      onContextMenu={openMenu}
      className={cx(
        'group flex items-center gap-3 rounded-lg p-1.5 pr-3 [contain-intrinsic-size:auto_80px] [content-visibility:auto] hover:bg-text/5',
        selected && 'bg-accent/12',
      )}
    >
      <PlainButton
        aria-label={`${entry.name} öffnen`}
        aria-pressed={selected}
        onClick={open}
        className="relative aspect-video w-30 shrink-0 overflow-hidden rounded-md bg-surface-2"
      >
        <Cover entry={entry} iconSize={22} />
      </PlainButton>
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <span className="flex min-w-0 items-center gap-1.5">
          <AiBadge entry={entry} />
          {name}
        </span>
        <span className="truncate text-[11px] text-muted">{details.join(' · ')}</span>
      </div>
      {cloud && (
        <span className="flex items-center gap-1 text-[11px] text-muted">
          <Icon name={cloud.icon === 'cloud_done' ? 'cloud' : cloud.icon} size={16} />
          {cloud.text}
        </span>
      )}
      <div className="flex opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
        {inListOrder(actions).map(({ id, icon, label, onSelect }) => (
          <IconButton key={id} icon={icon} title={label} onClick={alone(() => onSelect?.())} />
        ))}
      </div>
    </article>
  )
}
