/*
 * Takes the address and key of a stronger PC and shows in one line how things stand with it. Both
 * fields save through the parent's onSave, which takes just the changed value. The status line is
 * worked out from the saved values and, once both are there, from a test call to the PC.
 */
import { inWords } from '@/common/reasons'
import { desktop, type ServerChanges } from '@/host/bridge'
import { useLoaded } from '@/ui/shell/kit'
import { KeyField } from './KeyField'
import { SectionTitle } from './rows'
import { ValueField } from './ValueField'

interface OtherPcSectionProps {
  servers: { pcAddress: string; hasPcKey: boolean }
  onSave: (changes: ServerChanges) => Promise<void>
}

const NOT_GIVEN = 'Ohne einen anderen PC rechnet dieser Computer alles selbst.'

/**
 * Goes from the cheapest question to the dearest: the PC is called only when both address and key
 * are there. Since desktop() is called inside this async function, an error it throws becomes a
 * rejection that the caller can turn into text.
 */
async function stateOf({ pcAddress, hasPcKey }: OtherPcSectionProps['servers']): Promise<string> {
  const { config, testPc } = desktop().remote
  // The address is already gone, but a config on the bridge means the change waits for the next
  // start, so the text says so.
  if (!pcAddress) return config ? `Ab dem nächsten Start gilt: ${NOT_GIVEN}` : NOT_GIVEN
  if (!hasPcKey) return 'Es fehlt noch der Schlüssel.'
  const answer = await testPc()
  if (!answer.ok) return inWords(answer.error)
  return answer.isInUse
    ? 'Der PC antwortet und rechnet für diesen Computer.'
    : 'Der PC antwortet. Er rechnet für diesen Computer, sobald du Zerquill neu startest.'
}

/** A stronger computer that does the heavy work for this one. */
export function OtherPcSection({ servers, onSave }: OtherPcSectionProps) {
  const { pcAddress, hasPcKey } = servers
  // Both outcomes end as text: a rejected test goes through inWords and stands in the same status
  // line.
  const state = useLoaded(() => stateOf(servers).catch(inWords), servers)
  return (
    <>
      <SectionTitle>Arbeit auf einem anderen PC</SectionTitle>
      <p className="mb-2 text-xs text-muted">
        Ein PC mit Grafikkarte macht Stimmen, Analysen und Videos für diesen Computer und führt die Aufträge
        im KI-Chat aus. Das fertige Projekt kommt hierher zurück.
      </p>
      <ValueField
        label="Adresse des PCs"
        description="Etwa http://192.168.1.20:8770"
        placeholder="http://"
        value={pcAddress}
        onSave={(address) => onSave({ pcAddress: address })}
      />
      <KeyField
        label="Schlüssel des PCs"
        description="Er nennt ihn für diesen Computer"
        isSet={hasPcKey}
        onSave={(pcKey) => onSave({ pcKey })}
      />
      <p role="status" className="text-xs text-muted">
        {state}
      </p>
    </>
  )
}
