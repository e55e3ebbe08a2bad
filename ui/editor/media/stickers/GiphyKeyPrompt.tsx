/*
 * Form that takes a GIPHY key and hands it to `onApiKeySet`, whose promise has to reject when the
 * key is not accepted. `useTask` runs that call and supplies the busy state and the error, while
 * the handler given to it turns a failure into a toast and a text under the field.
 */
import { type FormEvent, useState } from 'react'
import { pasted } from '@/common/basics'
import { GiphyKeyError } from '@/making/stock'
import { Button, EmptyState, TextInput, useTask } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { SiteLink } from '../library/Browser'

const PORTAL = 'https://developers.giphy.com/dashboard/'

/** Asks for a key, and keeps one that the service accepts. */
export function GiphyKeyPrompt({ onApiKeySet }: { onApiKeySet: (key: string) => Promise<void> }) {
  const [key, setKey] = useState('')
  // A `GiphyKeyError` shows its own message in both places. Any other failure counts as a
  // connection problem, with a longer wording under the field than in the toast.
  const { busy, error, run } = useTask((failure) => {
    const refusal = failure instanceof GiphyKeyError && failure.message
    globalToast.error(refusal || 'GIPHY Verbindungsfehler')
    return refusal || 'Verbindungsfehler. Bitte erneut versuchen.'
  })
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // A blank key starts nothing, nor does a second submit while the first is still running.
    if (key.trim() && !busy) void run(() => onApiKeySet(pasted(key)))
  }
  return (
    <EmptyState icon="image" message={<strong className="text-text">GIPHY API Key benötigt</strong>}>
      <p className="mt-1 max-w-72 text-xs">
        Um GIFs von GIPHY zu laden, benötigst du einen kostenlosen API Key.
      </p>
      <form onSubmit={save} className="mt-3 flex w-full max-w-72 flex-col gap-2">
        <TextInput
          type="password"
          autoComplete="off"
          aria-label="GIPHY API Key"
          placeholder="Dein GIPHY API Key"
          value={key}
          onChange={setKey}
          size="md"
        />
        {error && (
          <p role="alert" className="text-error text-xs">
            {error}
          </p>
        )}
        <Button type="submit" loading={busy} disabled={!key.trim()}>
          {busy ? 'Prüfe...' : 'API Key speichern'}
        </Button>
      </form>
      <p className="mt-3 text-xs">
        <SiteLink href={PORTAL}>Kostenlosen Key erstellen</SiteLink>
      </p>
      <p className="mt-1 text-balance text-[11px]">
        1. Account erstellen → 2. "Create an App" → 3. API Key kopieren
      </p>
    </EmptyState>
  )
}
