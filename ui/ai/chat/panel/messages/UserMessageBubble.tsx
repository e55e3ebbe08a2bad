/*
 * Shows what a user sent as a right-aligned column: attachment chips, then the text, then a
 * lightbox while a video is open. A chip derives its playable URL from the source path and hands
 * it up on a click. The bubble keeps that URL together with the file name, and the lightbox stays
 * mounted until closing sets this state back to null.
 */
import { useState } from 'react'
import { toLocalMediaUrl } from '@/common/media'
import type { MessageOf, StoredAttachment } from '@/making/chat/messages'
import { Icon, PlainButton, VideoLightbox } from '@/ui/shell/kit'

const CHIP =
  'flex h-11 max-w-56 items-center gap-2 overflow-hidden rounded-lg border border-line bg-surface-2 pr-3 text-xs'

function Chip({ attachment, onView }: { attachment: StoredAttachment; onView: (url: string) => void }) {
  const { thumbnailUrl, sourcePath, fileName } = attachment
  // A falsy URL means that there is nothing to play, which decides both the icon and whether the
  // chip is a button.
  const url = toLocalMediaUrl(sourcePath)
  const content = (
    <>
      {thumbnailUrl ? (
        <img src={thumbnailUrl} alt="" className="h-full w-16 object-cover" />
      ) : (
        <span className="grid h-full w-11 place-items-center bg-text/5 text-muted">
          <Icon name={url ? 'play_circle' : 'movie'} />
        </span>
      )}
      <span className="truncate" title={fileName}>
        {fileName}
      </span>
    </>
  )
  // The same content goes into a plain div here, so that a file without a local URL offers no
  // click that would lead nowhere.
  if (!url) return <div className={CHIP}>{content}</div>
  return (
    <PlainButton title="Ansehen" className={`${CHIP} hover:border-text/30`} onClick={() => onView(url)}>
      {content}
    </PlainButton>
  )
}

export function UserMessageBubble({ message }: { message: MessageOf<'user'> }) {
  const [viewed, setViewed] = useState<{ url: string; name: string } | null>(null)
  // Messages without the attachments field count as having none, so the length check and the map
  // below need no guard.
  const { text, attachments = [] } = message
  return (
    <div className="flex flex-col items-end gap-2 pl-10">
      {attachments.length > 0 && (
        <div className="flex flex-wrap justify-end gap-2">
          {attachments.map((attachment, index) => (
            <Chip
              key={index}
              attachment={attachment}
              onView={(url) => setViewed({ url, name: attachment.fileName })}
            />
          ))}
        </div>
      )}
      {text?.trim() && (
        <p className="rounded-2xl rounded-br-md bg-accent/15 px-3.5 py-2 text-[13px] leading-5 whitespace-pre-wrap select-text wrap-anywhere">
          {text}
        </p>
      )}
      {viewed && (
        <VideoLightbox src={viewed.url} title={viewed.name || 'Video'} onClose={() => setViewed(null)} />
      )}
    </div>
  )
}
