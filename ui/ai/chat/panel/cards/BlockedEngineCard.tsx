import type { BlockedDecision } from '@/making/chat/messages'
import { SmallButton } from '@/ui/shell/kit'
import type { CardProps } from '../useChatActions'
import { CardFrame, Outcome } from './CardFrame'

const DECIDED: Readonly<Record<string, string>> = {
  dismissed: 'Belassen. Was fertig ist, bleibt.',
  switched: 'Es geht mit dem anderen Modell weiter.',
  started: 'Der lokale Server läuft, der Auftrag wurde neu gesendet.',
  restarted: 'Der lokale Server wurde neu gestartet, der Auftrag neu gesendet.',
  failed: 'Der lokale Server ließ sich nicht starten.',
}

/** What is wrong when the engine itself runs. */
const TITLES: Readonly<Record<string, string>> = {
  vram: 'Die Grafikkarte ist voll',
  incomplete: 'Zu viele Clips fehlen',
  ratio: 'Das Videomodell kennt dieses Format nicht',
}

/** A video that can't be made because its model doesn't run, and the ways on. */
export function BlockedEngineCard(props: CardProps<'auto_blocked'>) {
  const { message, startingLocalServer: starting } = props
  const { id, engineName, engineIsLocal, alternative, decision, faultCode } = message
  /** The server runs, but has no room on the card. */
  const isFull = faultCode === 'vram'
  const hasServer = engineIsLocal && faultCode !== 'ratio'
  const title = TITLES[faultCode ?? '']
  const decide = (next: BlockedDecision) => () => props.onAutoBlockedDecision(id, next)
  return (
    <CardFrame
      icon="videocam_off"
      title={title ?? `${engineName || 'Das Videomodell'} ist nicht bereit`}
      failed={!decision}
    >
      <p className="whitespace-pre-wrap select-text wrap-anywhere">{message.message}</p>
      {isFull && !decision && (
        <p className="text-muted text-xs">
          Schließe andere Programme, die die Grafikkarte brauchen, und starte neu. Was fertig ist, bleibt.
        </p>
      )}
      {decision ? (
        <Outcome icon={decision === 'failed' ? 'error' : 'check'}>{DECIDED[decision]}</Outcome>
      ) : (
        <div className="flex flex-wrap gap-2">
          {hasServer && !title && (
            <SmallButton variant="primary" loading={starting} onClick={decide('start')}>
              Server starten
            </SmallButton>
          )}
          {hasServer && (
            <SmallButton
              variant={title ? 'primary' : 'secondary'}
              title="Den lokalen Server neu starten und den Auftrag fortsetzen"
              disabled={starting}
              loading={Boolean(title) && starting}
              onClick={decide('restart')}
            >
              Neu starten
            </SmallButton>
          )}
          {alternative && (
            <SmallButton
              variant={hasServer ? 'secondary' : 'primary'}
              disabled={starting}
              onClick={decide('switch')}
            >
              {`Mit ${alternative.name ?? alternative.id} weitermachen`}
            </SmallButton>
          )}
          <SmallButton variant="ghost" disabled={starting} onClick={decide('dismiss')}>
            Belassen
          </SmallButton>
        </div>
      )}
    </CardFrame>
  )
}
