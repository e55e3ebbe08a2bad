import { type FormEvent, useState } from 'react'
import { desktop, type SocialPlatform, type SocialState } from '@/host/bridge'
import { SmallButton, TextInput } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { publishBlocker } from './platforms'
import { isUnderWay, posts } from './posts'
import type { Accounts } from './useAccounts'

interface AccountBoxProps {
  platform: SocialPlatform
  state: SocialState
  accounts: Accounts
}

interface CredentialsProps extends AccountBoxProps {
  disabled: boolean
  onSaved: () => void
}

/** Platforms let people post by an application of their own alone. */
function Credentials({ platform, state, accounts, disabled, onSaved }: CredentialsProps) {
  const [id, setId] = useState('')
  const [secret, setSecret] = useState('')
  const save = async (event: FormEvent) => {
    event.preventDefault()
    const isSaved = await accounts.run('keys', () =>
      desktop().social.setCredentials(platform, { id, secret }),
    )
    if (isSaved) onSaved()
  }
  return (
    <form className="flex flex-col gap-2 border-line border-t pt-3" onSubmit={save}>
      <p className="text-muted text-xs">
        {`${state.label} lässt nur eine eigene Entwickler-App posten. Einmal einrichten: ${state.setup}`}
      </p>
      <p className="text-muted text-xs">
        {'Als Weiterleitungs-Adresse dort genau eintragen: '}
        <code className="select-all font-mono text-text wrap-anywhere">{state.redirectUri}</code>
      </p>
      <TextInput
        aria-label={state.idLabel}
        placeholder={state.idLabel}
        value={id}
        disabled={disabled}
        onChange={setId}
      />
      <TextInput
        type="password"
        autoComplete="off"
        aria-label={state.secretLabel}
        placeholder={state.secretLabel}
        value={secret}
        disabled={disabled}
        onChange={setSecret}
      />
      <SmallButton
        variant="primary"
        type="submit"
        className="self-start"
        disabled={disabled || !id.trim() || !secret.trim()}
      >
        Speichern
      </SmallButton>
    </form>
  )
}

/** Who posts on a platform, and how to sign in there. */
export function AccountBox(props: AccountBoxProps) {
  const { platform, state, accounts } = props
  // What waits for its turn would go to the next account.
  const isPosting = useStoreSelector(posts, (all) =>
    all.some((post) => post.platform === platform && isUnderWay(post)),
  )
  const disabled = isPosting || accounts.action !== null
  const [isOpen, setOpen] = useState(false)
  const { social } = desktop()
  const name = state.account?.name
  return (
    <section aria-label="Konto" className="flex flex-col gap-3 rounded-lg border border-line p-3 text-[13px]">
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-32 flex-1 wrap-anywhere">
          {state.connected ? `Verbunden${name ? `: ${name}` : ''}` : 'Noch nicht verbunden'}
        </p>
        {state.hasCredentials && !state.connected && (
          <SmallButton
            variant="primary"
            disabled={disabled}
            onClick={() => void accounts.run('connect', () => social.connect(platform))}
          >
            {accounts.action === 'connect' ? 'Im Browser anmelden…' : 'Konto verbinden'}
          </SmallButton>
        )}
        {accounts.action === 'connect' && (
          <SmallButton variant="ghost" onClick={() => void social.cancel('connect')}>
            Abbrechen
          </SmallButton>
        )}
        {state.connected && (
          <SmallButton
            disabled={disabled}
            title={isPosting ? 'Geht, sobald alle Videos gepostet sind' : undefined}
            onClick={() => void accounts.run('disconnect', () => social.disconnect(platform))}
          >
            Trennen
          </SmallButton>
        )}
        {state.hasCredentials && accounts.action !== 'connect' && (
          <SmallButton variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            Zugangsdaten
          </SmallButton>
        )}
      </div>
      {(isOpen || publishBlocker(state) === 'keys') && (
        <Credentials {...props} disabled={disabled} onSaved={() => setOpen(false)} />
      )}
    </section>
  )
}
