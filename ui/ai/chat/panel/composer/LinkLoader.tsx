import { Icon, PopoverSurface, SmallButton, SmallIconButton, Spinner, usePopover } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import type { Slot } from '../../hook'
import { type Download, linksOf, useChatLinks } from './linkQueue'
import { type LinkItem, linksIn } from './links'

interface LinkRowProps {
  item: LinkItem
  onBack: () => void
  onAnyway: () => void
  onStop: () => void
}

const LinkRow = ({ item, onBack, onAnyway, onStop }: LinkRowProps) => (
  <li className="text-xs">
    <div className="flex items-center gap-2">
      <span className="shrink-0 text-muted">{item.slot === 'reference' ? 'Referenz' : 'Ziel'}:</span>
      <span className="min-w-0 flex-1 truncate" title={item.url}>
        {item.url}
      </span>
      {item.error === null && <span className="shrink-0 text-muted">{item.status}</span>}
      {item.error !== null && item.isLong && (
        <SmallIconButton icon="download" title="Trotzdem laden" onClick={onAnyway} />
      )}
      {item.error !== null && <SmallIconButton icon="replay" title="Link zurück ins Feld" onClick={onBack} />}
      <SmallIconButton
        icon="close"
        title={item.error === null ? 'Nicht mehr laden' : 'Link entfernen'}
        onClick={onStop}
      />
    </div>
    {item.error !== null && <p className="line-clamp-4 wrap-anywhere text-error">{item.error}</p>}
  </li>
)

export function LinkLoader({ chatId, onDownload }: { chatId: string; onDownload: Download }) {
  const [text, setText] = useKept(`${chatId} links`, '')
  const links = { ...useChatLinks(chatId), ...linksOf(chatId, onDownload) }
  const { popover, trigger } = usePopover({ estimatedHeight: 220, align: 'left' })
  const urls = linksIn(text)
  const hasFailed = links.items.some(({ error }) => error !== null)
  const take = (slot: Slot) => {
    const taken = slot === 'reference' ? urls.slice(0, 1) : urls
    links.add(slot, taken)
    // Links that found no slot stay for the next press.
    setText(urls.slice(taken.length).join('\n'))
  }
  return (
    <>
      <SmallButton {...trigger} title="Video über einen Link laden (TikTok, Instagram, YouTube, …)">
        {links.loading > 0 ? (
          <Spinner inline size={14} tone="current" />
        ) : (
          <Icon
            name={hasFailed ? 'error' : 'link'}
            size={16}
            className={hasFailed ? 'text-error' : undefined}
          />
        )}
        {links.loading > 0 ? `Link (${links.loading})` : 'Link'}
      </SmallButton>
      <PopoverSurface popover={popover} className="flex w-90 flex-col gap-2 p-3">
        <textarea
          autoFocus
          rows={3}
          aria-label="Video-Link"
          placeholder="Link einfügen – mehrere Links je eine Zeile"
          value={text}
          onChange={(event) => setText(event.target.value)}
          className="resize-none rounded-lg bg-text/5 px-2.5 py-2 text-[13px] outline-none placeholder:text-muted focus:outline focus:outline-accent"
        />
        <div className="flex gap-2">
          <SmallButton disabled={urls.length === 0} onClick={() => take('reference')}>
            Als Referenz
          </SmallButton>
          <SmallButton variant="primary" disabled={urls.length === 0} onClick={() => take('target')}>
            {urls.length > 1 ? `Als Ziele (${urls.length})` : 'Als Ziel'}
          </SmallButton>
        </div>
        {links.items.length > 0 && (
          <ul className="flex flex-col gap-1">
            {links.items.map((item) => (
              <LinkRow
                key={item.id}
                item={item}
                onAnyway={() => links.loadAnyway(item)}
                onStop={() => {
                  item.stop.abort()
                  links.remove(item.id)
                }}
                onBack={() => {
                  links.remove(item.id)
                  setText((now) => (now.trim() ? `${now.trimEnd()}\n${item.url}` : item.url))
                }}
              />
            ))}
          </ul>
        )}
      </PopoverSurface>
    </>
  )
}
