import { SmallButton } from '@/ui/shell/kit'
import { BLOCKED_TITLES, waysOn } from '../../hook'
import type { CardProps } from '../useChatActions'
import { CardFrame, Outcome } from './CardFrame'

const DECIDED: Readonly<Record<string, string>> = {
  dismissed: 'Belassen. Was fertig ist, bleibt.',
  switched: 'Es geht mit dem anderen Modell weiter.',
  started: 'Der lokale Server läuft, der Auftrag wurde neu gesendet.',
  restarted: 'Der lokale Server wurde neu gestartet, der Auftrag neu gesendet.',
  failed: 'Der lokale Server ließ sich nicht starten.',
}

/** A video that can't be made because its model doesn't run, and the ways on. */
export function BlockedEngineCard(props: CardProps<'auto_blocked'>) {
  const { message, startingLocalServer: starting } = props
  const { id, engineName, decision, faultCode = '' } = message
  const ways = waysOn(message)
  return (
    <CardFrame
      icon="videocam_off"
      title={BLOCKED_TITLES[faultCode] ?? `${engineName || 'Das Videomodell'} ist nicht bereit`}
      failed={!decision}
    >
      <p className="whitespace-pre-wrap select-text wrap-anywhere">{message.message}</p>
      {faultCode === 'vram' && !decision && (
        <p className="text-muted text-xs">
          Schließe andere Programme, die die Grafikkarte brauchen, und starte neu. Was fertig ist, bleibt.
        </p>
      )}
      {decision ? (
        <Outcome icon={decision === 'failed' ? 'error' : 'check'}>{DECIDED[decision]}</Outcome>
      ) : (
        <div className="flex flex-wrap gap-2">
          {ways.map((way, at) => (
            <SmallButton
              key={way.id}
              variant={way.id === 'dismiss' ? 'ghost' : at === 0 ? 'primary' : 'secondary'}
              disabled={starting}
              loading={starting && at === 0}
              onClick={() => props.onAutoBlockedDecision(id, way.id)}
            >
              {way.label}
            </SmallButton>
          ))}
        </div>
      )}
    </CardFrame>
  )
}
