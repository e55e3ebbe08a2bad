import { useCallback, useEffect, useState } from 'react'
import { KIND_LABEL, listSaved, SAVED_ITEM_KINDS, type SavedItem, type SavedKind } from '@/making/chat/saved'
import {
  Icon,
  MenuHeading,
  PlainButton,
  PopoverSurface,
  SmallButton,
  usePopoverPosition,
} from '@/ui/shell/kit'

const NOTHING =
  'Noch nichts gespeichert. Im Pro-Chat steht unter jeder Analyse und jedem Schnittplan „speichern“.'
const DAY = new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium' })

type Picked = { ok: boolean; error?: string | null } | undefined

interface SavedItemPickerProps {
  /** Answers when the item can't be used: the list then stays open. */
  onPick: (item: SavedItem) => Picked | Promise<Picked>
  kinds?: readonly SavedKind[]
  emptyHint?: string
  disabled?: boolean
  /** Something else asks for it to open. */
  openRequested?: boolean
  onOpenHandled?: () => void
}

/** Offers what is saved in place of a video. */
export function SavedItemPicker(props: SavedItemPickerProps) {
  const { onPick, kinds = SAVED_ITEM_KINDS, emptyHint = NOTHING, openRequested, onOpenHandled } = props
  const [isOpen, setOpen] = useState(false)
  const [items, setItems] = useState<readonly SavedItem[]>([])
  const [error, setError] = useState('')
  const popover = usePopoverPosition(isOpen, () => setOpen(false), { estimatedHeight: 320, align: 'left' })
  // The list finds its place by its length.
  const open = useCallback(async () => {
    setError('')
    setItems(await listSaved())
    setOpen(true)
  }, [])
  useEffect(() => {
    if (!openRequested) return
    void open()
    onOpenHandled?.()
  }, [openRequested, onOpenHandled, open])

  const pick = async (item: SavedItem) => {
    setError('')
    const answer = await onPick(item)
    if (answer && !answer.ok) setError(answer.error || 'Konnte nicht übernommen werden.')
    else setOpen(false)
  }
  const groups = kinds.flatMap((kind) => {
    const own = items.filter((item) => item.kind === kind)
    return own.length > 0 ? [{ kind, own }] : []
  })
  return (
    <>
      <SmallButton
        ref={popover.triggerRef}
        aria-expanded={isOpen}
        disabled={props.disabled}
        title="Gespeicherte Analyse oder gespeicherten Schnittplan verwenden"
        onClick={() => (isOpen ? setOpen(false) : void open())}
      >
        <Icon name="bookmarks" size={16} />
        Gespeichert
      </SmallButton>
      <PopoverSurface popover={popover} className="flex w-80 flex-col gap-1 overflow-y-auto p-2 text-[13px]">
        {groups.length === 0 && <p className="p-2 text-muted text-xs">{emptyHint}</p>}
        {groups.map(({ kind, own }) => (
          <div key={kind}>
            <MenuHeading>{KIND_LABEL[kind]}</MenuHeading>
            {own.map((item) => (
              <PlainButton
                key={item.id}
                onClick={() => pick(item)}
                className="flex h-11 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-text/8"
              >
                <span className="flex h-8 w-14 shrink-0 items-center justify-center overflow-hidden rounded bg-surface text-muted">
                  {item.thumbnail ? (
                    <img src={item.thumbnail} alt="" className="size-full object-cover" />
                  ) : (
                    <Icon name="movie" size={16} />
                  )}
                </span>
                <span className="min-w-0 flex-1 truncate">{item.name}</span>
                <span className="shrink-0 text-[11px] text-muted">
                  {DAY.format(new Date(item.createdAt))}
                </span>
              </PlainButton>
            ))}
          </div>
        ))}
        {error && (
          <p role="alert" className="p-2 text-error text-xs">
            {error}
          </p>
        )}
      </PopoverSurface>
    </>
  )
}
