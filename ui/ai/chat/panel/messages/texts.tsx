/*
 * Shows the messages of a chat that consist mainly of words: errors, warnings, notices, timings
 * and the answers of the assistant. Errors get their title, sentence and hint from the helpers in
 * errors, whereas the settings link is given the raw message, so that it can judge the original
 * wording. Messages restored from an earlier session carry a note that their status may be out of
 * date.
 */
import { inWords } from '@/common/reasons'
import type { ChatMessage, MessageOf } from '@/making/chat/messages'
import { SettingsLink } from '@/ui/settings/dialog'
import { Icon } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { CardFrame } from '../cards/CardFrame'
import { errorHint, errorStepLabel, errorText } from './errors'

/**
 * The filter drops a missing next sentence, so that no stray blank is left at the end.
 */
const RestoredNote = ({ next }: { next?: string }) => (
  <p className="text-muted text-xs">
    {['Aus einer früheren Sitzung — Status kann veraltet sein.', next].filter(Boolean).join(' ')}
  </p>
)

const Told = ({ text }: { text: string }) => (
  <p className="whitespace-pre-wrap select-text wrap-anywhere">{text}</p>
)

export function ErrorBox({ message }: { message: MessageOf<'pro_error'> }) {
  // The title below compares the status loosely with null, so a status of 0 would still be shown
  // and just a missing one is left out.
  const { step, upstream_status: status, restored } = message
  // A restored error gets neither a hint nor a settings link, since its cause may be gone by now;
  // the note on how to start the run again takes their place.
  const hint = restored ? null : errorHint(message)
  return (
    <CardFrame
      failed
      icon="error"
      title={`Fehler · ${errorStepLabel(step)}${status == null ? '' : ` · HTTP ${status}`}`}
    >
      <Told text={errorText(message.message)} />
      {hint && <p className="text-muted text-xs">{hint}</p>}
      {!restored && <SettingsLink message={`${message.message} ${hint ?? ''}`} />}
      {restored && <RestoredNote next="„/continue“ startet den Lauf neu." />}
    </CardFrame>
  )
}

/**
 * An empty title falls back to the general one, just like a missing one.
 */
export const WarningBox = ({ message }: { message: MessageOf<'pro_warning'> }) => (
  <CardFrame icon="warning" title={message.title || 'Hinweis'}>
    <Told text={message.message} />
    {message.restored && <RestoredNote />}
  </CardFrame>
)

export const Notice = ({ message }: { message: MessageOf<'system'> }) => (
  <div className="flex flex-col items-center gap-1 *:self-center">
    <p className="text-center font-mono text-[11px] leading-4 text-muted whitespace-pre-wrap select-text wrap-anywhere">
      {message.content}
    </p>
    <SettingsLink message={message.content} />
  </div>
)

export function TimingLine({ message }: { message: MessageOf<'pro_timing'> }) {
  const { uploadMs, firstByteMs, renderMs, totalMs } = message
  return (
    <p className="text-center font-mono text-[11px] text-muted">
      {`Upload ${uploadMs}ms · First byte ${firstByteMs}ms · Render ${renderMs}ms · Gesamt ${totalMs}ms`}
    </p>
  )
}

/** What the assistant says; also what no card knows is shown as its text. */
export function AssistantText({ message }: { message: ChatMessage }) {
  // Messages of other roles can land here too, so each field is read as possibly missing. The
  // error has two forms: true colours the text itself as an error, while a non-empty string leaves
  // the text as it is and is put into words in a line of its own below.
  const { text, pickReason, error, stopped } = message as Partial<MessageOf<'model'>>
  return (
    <div className="flex flex-col gap-1 pr-6">
      {pickReason && (
        <span className="flex items-center gap-1 self-start rounded-full bg-text/6 px-2 py-px text-[11px] text-muted">
          <Icon name="bolt" size={12} />
          {pickReason}
        </span>
      )}
      <Markdown text={text} className={error === true ? 'text-error' : undefined} />
      {typeof error === 'string' && error && (
        <p className="font-semibold text-error text-xs">{inWords(error)}</p>
      )}
      {error && <SettingsLink message={`${text} ${error}`} />}
      {stopped && <p className="text-muted text-xs">Antwort abgebrochen</p>}
    </div>
  )
}
