import { useState } from 'react'
import type { MessageOf } from '@/making/chat/messages'
import type { SavedItem, StyleRef } from '@/making/chat/saved'
import { Icon, PlainButton, SmallButton } from '@/ui/shell/kit'
import { SavedItemDialog } from './SavedItemDialog'
import { failedToSave } from './saveNow'
import type { useSaveStyle } from './useSaved'

const WHY = 'Den Schnittstil dieses Videos speichern: der nächste Pro-Lauf braucht dann kein Referenzvideo'

/** The style that a finished film has followed; older cards know their run alone. */
export function styleRefOf({
  styleRef,
  proRequestId,
  outputPath = null,
}: MessageOf<'pro_video'>): StyleRef | null {
  if (styleRef) return { ...styleRef, outputPath }
  if (!proRequestId) return null
  return { kind: 'editing_style', requestId: proRequestId, part: 'style', prompt: '', outputPath }
}

export function SaveStyleButton({ style }: { style: ReturnType<typeof useSaveStyle> }) {
  const { item, saving, error, save } = style
  const icon = item ? 'bookmark_added' : saving ? 'progress_activity' : error ? 'error' : 'palette'
  return (
    <SmallButton
      title={error ? failedToSave(error) : WHY}
      disabled={saving || item !== null}
      onClick={() => void save()}
    >
      <Icon name={icon} size={14} className={saving ? 'animate-spin' : ''} />
      {item ? 'Stil gespeichert' : saving ? 'Wird gespeichert…' : 'Stil speichern'}
    </SmallButton>
  )
}

/** Where a saved style can be read. */
export function SavedStyleNotice({ item }: { item: SavedItem | null }) {
  const [isOpen, setOpen] = useState(false)
  if (!item) return null
  return (
    <p className="flex items-center gap-2 text-muted text-xs">
      <Icon name="palette" size={16} />
      <span>
        Stil gespeichert:{' '}
        <PlainButton className="text-accent hover:underline" onClick={() => setOpen(true)}>
          {item.name}
        </PlainButton>
      </span>
      {isOpen && <SavedItemDialog item={item} onClose={() => setOpen(false)} />}
    </p>
  )
}
