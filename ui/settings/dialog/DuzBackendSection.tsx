/*
 * Lets people enter, test, store and remove the address and key of another editing backend. The
 * stored entry is loaded into the form, and saving needs a changed form with a successful test
 * behind it. Typing clears the last result and raises a counter, by which a test notices that its
 * answer has come too late. Storing and removing both end with a new load, which also empties the
 * key field.
 */
import { useEffect, useRef, useState } from 'react'
import { counted } from '@/common/basics'
import { inWords } from '@/common/reasons'
import {
  clearDuzCredentials,
  DuzDashboardClientError,
  listProjects,
  setDuzCredentials,
  storedDuzCredentials,
} from '@/making/editing-backend'
import { SmallButton, TextInput } from '@/ui/shell/kit'
import { type Outcome, OutcomeNote, SectionTitle, SettingRow } from './rows'

/**
 * Stands in until the stored entry is loaded. The form learns only whether a key exists and never
 * puts it into the field.
 */
const EMPTY = { baseUrl: '', hasKey: false }

/** What the backend itself says of a refusal differs from one to the next. */
function refusalOf({ isUnauthorized, isNotFound }: DuzDashboardClientError): string | null {
  if (isUnauthorized) return 'Das Backend nimmt den Schlüssel nicht an.'
  return isNotFound ? 'Unter dieser Adresse antwortet etwas anderes.' : null
}

/**
 * An error with status 401 and isUnauthorized set gives 'Verbindung fehlgeschlagen (HTTP 401): Das
 * Backend nimmt den Schlüssel nicht an.' Errors of other classes get no status in brackets.
 */
export function failureText(error: unknown): string {
  const known = error instanceof DuzDashboardClientError ? error : null
  const status = known?.status ? ` (HTTP ${known.status})` : ''
  return `Verbindung fehlgeschlagen${status}: ${(known && refusalOf(known)) ?? inWords(error)}`
}

/** Another editing backend than the one that the application brings along. It counts once it has answered. */
export function DuzBackendSection() {
  const [stored, setStored] = useState(EMPTY)
  const [address, setAddress] = useState('')
  const [key, setKey] = useState('')
  const [tested, setTested] = useState<Outcome | null>(null)
  const [isBusy, setBusy] = useState(false)
  // A ref, because a running test has to see edits made after the render that it started from.
  const edits = useRef(0)
  const load = async () => {
    const known = await storedDuzCredentials()
    setStored(known)
    setAddress(known.baseUrl)
    setKey('')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the section opens
  useEffect(() => void load(), [])

  // The key field is empty after a load, so any text in it is a change.
  const isChanged = address.trim() !== stored.baseUrl || key.trim() !== ''
  // Wraps the setter of a field, so that both fields treat a keystroke alike.
  const type = (set: (text: string) => void) => (text: string) => {
    set(text)
    setTested(null)
    edits.current++
  }
  const test = async () => {
    setBusy(true)
    setTested(null)
    const about = edits.current
    // Unchanged fields hold no key, so no place is passed and the choice is left to listProjects.
    const place = isChanged ? { baseUrl: address.trim(), key: key.trim() } : undefined
    const next = isChanged ? ' Jetzt speichern, um die Änderung zu übernehmen.' : ''
    const outcome = await listProjects({ limit: 1 }, place).then(
      ({ items: { length } }) => ({
        ok: true,
        text: `Verbindung erfolgreich. ${counted(length, 'Projekt', 'Projekte')} erreichbar.${next}`,
      }),
      (error) => ({ ok: false, text: failureText(error) }),
    )
    // It is no answer for what was typed meanwhile.
    if (about === edits.current) setTested(outcome)
    setBusy(false)
  }
  // The work has already begun when it is handed over. Raising the counter first makes a test that
  // is still running drop its answer, which would otherwise replace this message.
  const change = async (work: Promise<void>, text: string) => {
    edits.current++
    const failure = await work.then(() => '', inWords)
    // Runs after a failure as well and puts the stored address back into the field. The message is
    // set last, once the form is up to date.
    await load()
    setTested({ ok: !failure, text: failure || text })
  }
  // A stored key counts only while nothing has changed: a new address with an empty key field
  // cannot be tested, even if hasKey is true.
  const canTest = address.trim() !== '' && (key.trim() !== '' || (stored.hasKey && !isChanged))
  return (
    <form className="mt-6" onSubmit={(event) => event.preventDefault()}>
      <SectionTitle>DUZ Backend (Video-Editing-Model)</SectionTitle>
      <p className="mb-2 text-muted text-xs">
        Backend für Auto-Edit-Projekte auf einem anderen Computer. Ohne Eintrag gilt das eingebaute.
      </p>
      <SettingRow label="Base URL" description="Seine Adresse, etwa http://192.168.1.20:8000">
        <TextInput
          aria-label="Base URL"
          spellCheck={false}
          autoComplete="off"
          placeholder="http://192.168.1.20:8000"
          value={address}
          onChange={type(setAddress)}
          size="xs"
          className="w-72"
        />
      </SettingRow>
      <SettingRow label="API-Schlüssel" description="Er geht nur an diese Adresse">
        <TextInput
          type="password"
          aria-label="API-Schlüssel des DUZ-Backends"
          autoComplete="off"
          placeholder={stored.hasKey && !isChanged ? 'Konfiguriert' : 'duz_...'}
          value={key}
          onChange={type(setKey)}
          size="xs"
          className="w-72"
        />
      </SettingRow>
      <div className="flex flex-wrap items-center gap-2 py-2">
        <SmallButton type="submit" loading={isBusy} disabled={!canTest} onClick={() => void test()}>
          {isBusy ? 'Teste...' : 'Verbindung testen'}
        </SmallButton>
        <SmallButton
          variant="primary"
          disabled={!isChanged || !tested?.ok}
          title={tested?.ok ? 'Speichern' : 'Zuerst Verbindung testen'}
          onClick={() => void change(setDuzCredentials({ baseUrl: address, apiKey: key }), 'Gespeichert.')}
        >
          Speichern
        </SmallButton>
        {stored.hasKey && (
          <SmallButton variant="ghost" onClick={() => void change(clearDuzCredentials(), 'Gelöscht.')}>
            Löschen
          </SmallButton>
        )}
        {tested && <OutcomeNote {...tested} />}
      </div>
    </form>
  )
}
