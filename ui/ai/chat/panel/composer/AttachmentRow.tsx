import type { AIChat, ChatAttachment } from '../../hook'
import { SavedItemPicker } from '../../saved'
import { AttachmentSlot } from '../slots'
import { LinkLoader } from './LinkLoader'

const SAVED_HINTS: Readonly<Record<string, string>> = {
  editing_style: 'Gespeicherter Stil',
  editing_plan: 'Gespeicherter Schnittplan',
  plan_target: 'Ziel des Schnittplans',
}

/** Videos that go along with the next request: one to follow, and those to work with. */
export function AttachmentRow({ chat }: { chat: AIChat }) {
  const reference = chat.attachments.find(({ slot }) => slot === 'reference')
  const targets = chat.attachments.filter(({ slot }) => slot === 'target')
  const filled = (attachment: ChatAttachment, label: string) => (
    <div key={attachment.id} className="flex items-center gap-1.5">
      <span className="text-muted text-xs">{label}</span>
      <AttachmentSlot
        label={label}
        hint={attachment.saved && (SAVED_HINTS[attachment.saved.kind] ?? 'Gespeicherte Analyse')}
        video={attachment}
        onAttach={() => {}}
        onRetry={() => chat.retryAttachment(attachment.id)}
        onRemove={() => chat.removeAttachment(attachment.id)}
      />
    </div>
  )
  return (
    <div className="@container">
      <div className="flex flex-wrap items-center gap-2 pb-1">
        {reference ? (
          filled(reference, 'Referenzvideo')
        ) : (
          <AttachmentSlot
            compact
            label="Referenzvideo"
            hint="Optional · Stil"
            video={null}
            onAttach={([file]) => file && chat.attachReferenceVideo(file)}
          />
        )}
        {targets.map((target, index) =>
          filled(target, targets.length > 1 ? `Zielvideo ${index + 1}` : 'Zielvideo'),
        )}
        <AttachmentSlot
          compact
          multiple
          accent="cyan"
          label={targets.length > 0 ? 'Zielvideo hinzufügen' : 'Zielvideo'}
          hint={targets.length > 0 ? 'Weitere Clips, nacheinander' : 'Optional · Zu bearbeiten'}
          video={null}
          onAttach={chat.attachTargetVideo}
        />
        <SavedItemPicker
          onPick={chat.attachSaved}
          openRequested={chat.stylePickerWanted}
          onOpenHandled={chat.consumeStylePicker}
        />
        <LinkLoader chatId={chat.chatId} onDownload={chat.attachLink} />
      </div>
    </div>
  )
}
