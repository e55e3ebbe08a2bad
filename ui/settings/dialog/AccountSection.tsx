/*
 * Shows the signed-in account and what can be done with it, from a new name to deletion. Requests
 * run through useRequest, which turns a failure into words for the banner beside the control.
 * Signing out everywhere and deleting do not run on the click: they place a PasswordQuestion in
 * the state, and the dialog that appears for it calls the function inside with the typed password.
 * An account without a password gets no password form and no sign-out everywhere, and confirms its
 * deletion at Google.
 */
import { type ComponentProps, type FormEvent, useState } from 'react'
import { lookUp } from '@/common/basics'
import { cloudProject, useAuth } from '@/ui/shell/account'
import { Button, ErrorBanner, Modal, TextInput, useTask } from '@/ui/shell/kit'
import { newPasswordFault } from './password'
import { SectionTitle, SettingRow } from './rows'

/**
 * The forms take this narrowed type, as they are mounted only after a user has been found.
 */
type Auth = NonNullable<ReturnType<typeof useAuth>>

export function AccountSection({ onClose }: { onClose: () => void }) {
  const auth = useAuth()
  const leaving = useRequest('Nicht abgemeldet')
  // Holds the action together with its words; null means that no dialog is open.
  const [asked, setAsked] = useState<PasswordQuestion | null>(null)
  // The hooks have to stay above this return, because React needs the same ones in each render,
  // signed in or not.
  if (!auth?.user) return null
  const { hasPassword } = auth.user
  const signOut = () =>
    leaving.run(async () => {
      // When this fails, onClose is not reached, so the window stays open and can show the error.
      await auth.logout()
      onClose()
    })
  return (
    <>
      <SettingRow label={auth.user.displayName} description={auth.user.email}>
        <Button variant="secondary" loading={leaving.busy} onClick={signOut}>
          Abmelden
        </Button>
      </SettingRow>
      {leaving.error && <ErrorBanner error={leaving.error} />}
      <NameForm auth={auth} />
      {hasPassword && (
        <>
          <SectionTitle>Passwort ändern</SectionTitle>
          <PasswordForm auth={auth} />
        </>
      )}
      <SectionTitle>Konto</SectionTitle>
      {hasPassword && (
        <SettingRow label="Auf allen Geräten abmelden">
          <Button
            variant="secondary"
            onClick={() =>
              setAsked({
                title: 'Auf allen Geräten abmelden?',
                text: 'Bestätige es mit deinem Passwort. Danach meldest du dich überall neu an.',
                confirm: 'Überall abmelden',
                failed: 'Nicht abgemeldet',
                run: auth.logoutAllDevices,
              })
            }
          >
            Überall abmelden
          </Button>
        </SettingRow>
      )}
      <SettingRow label="Konto löschen" description="Deine Projekte auf diesem Computer bleiben.">
        <Button
          variant="danger"
          onClick={() =>
            setAsked({
              title: 'Konto löschen?',
              text: `Das lässt sich nicht zurücknehmen.${cloudProject ? ' Projekte, die nur in der Cloud liegen, sind danach verloren.' : ''} Bestätige es mit deinem ${hasPassword ? 'Passwort' : 'Google-Konto: Der Browser öffnet sich dafür'}.`,
              confirm: 'Konto löschen',
              failed: 'Konto nicht gelöscht',
              isDanger: true,
              isAtGoogle: !hasPassword,
              run: auth.deleteAccount,
            })
          }
        >
          Löschen…
        </Button>
      </SettingRow>
      {asked && <PasswordDialog {...asked} onClose={() => setAsked(null)} />}
    </>
  )
}

/**
 * Words by the code that a failure carries. Two codes share a sentence because the same step helps
 * with both.
 */
const REASONS: Readonly<Record<string, string>> = {
  INVALID_CREDENTIALS: 'Das aktuelle Passwort stimmt nicht.',
  WEAK_PASSWORD: 'Das neue Passwort ist zu schwach.',
  RATE_LIMITED: 'Das waren zu viele Versuche. Warte einige Minuten.',
  NETWORK_ERROR: 'Die Anmeldung ist gerade nicht erreichbar. Prüfe die Verbindung zum Internet.',
  NOT_AUTHENTICATED: 'Melde dich neu an und versuche es noch einmal.',
  REAUTH_REQUIRED: 'Melde dich neu an und versuche es noch einmal.',
}

/**
 * The fallback comes without its full stop, which is added here: 'Name nicht geändert' becomes
 * 'Name nicht geändert. Versuche es später noch einmal.' It is used when the code is missing or
 * has no entry in REASONS.
 */
const useRequest = (fallback: string) =>
  useTask((failure) => {
    console.warn('[account]', failure)
    return lookUp(REASONS, failure.code ?? '') ?? `${fallback}. Versuche es später noch einmal.`
  })

function NameForm({ auth }: { auth: Auth }) {
  // Read anew in each render, whereas the field takes it only as its first value. Once auth
  // carries the saved name, both are equal and the button is disabled again.
  const known = auth.user?.displayName ?? ''
  const [name, setName] = useState(known)
  const request = useRequest('Name nicht geändert')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Sent without outer spaces, and the button measures the same trimmed text: ' A ' counts as
    // one character, which is below the two it asks for. A disabled submit button also keeps Enter
    // from submitting the form.
    void request.run(() => auth.updateProfile({ displayName: name.trim() }))
  }
  return (
    <form onSubmit={submit}>
      <SettingRow label="Anzeigename">
        <TextInput
          aria-label="Anzeigename"
          maxLength={100}
          value={name}
          onChange={setName}
          size="xs"
          className="w-52"
        />
        <Button
          type="submit"
          variant="secondary"
          loading={request.busy}
          disabled={name.trim().length < 2 || name.trim() === known}
        >
          Speichern
        </Button>
      </SettingRow>
      <ErrorBanner error={request.error} />
    </form>
  )
}

/**
 * The given props come last, so a field for a new password can replace the autoComplete set here.
 * Because of required, the browser holds back a form with an empty field before onSubmit runs.
 */
const PasswordField = (field: ComponentProps<typeof TextInput>) => (
  <TextInput type="password" required autoComplete="current-password" {...field} />
)

/**
 * Keeps three separate texts, of which the repeated one serves only the check on this side and is
 * not sent.
 */
function PasswordForm({ auth }: { auth: Auth }) {
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const [again, setAgain] = useState('')
  const request = useRequest('Passwortänderung fehlgeschlagen')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // A fault found here goes to the same banner as a refused request, and nothing is sent.
    const fault = newPasswordFault(next, again)
    if (fault) request.setError(fault)
    // Afterwards the sign-in screen is there: the new password counts from now on.
    else void request.run(() => auth.changePassword(current, next))
  }
  return (
    <form className="grid grid-cols-3 gap-3 py-2" onSubmit={submit}>
      <PasswordField label="Aktuelles Passwort" value={current} onChange={setCurrent} />
      <PasswordField label="Neues Passwort" value={next} onChange={setNext} autoComplete="new-password" />
      <PasswordField label="Wiederholen" value={again} onChange={setAgain} autoComplete="new-password" />
      <div className="col-span-3 flex items-center gap-3">
        <Button type="submit" variant="secondary" loading={request.busy}>
          Passwort ändern
        </Button>
        <ErrorBanner error={request.error} className="flex-1" />
      </div>
    </form>
  )
}

/**
 * Everything that sets one confirmation apart from another, so that a single dialog serves them
 * all.
 */
interface PasswordQuestion {
  title: string
  text: string
  confirm: string
  /** Said when it fails for a reason that has no words of its own. */
  failed: string
  /**
   * Changes only the look of the confirming button.
   */
  isDanger?: boolean
  /** Confirmed there, by those who have no password here. */
  isAtGoogle?: boolean
  /**
   * Has to reject in order to report a failure; the code of the error then picks the words. With
   * isAtGoogle there is no field, so it receives an empty text.
   */
  run: (password: string) => Promise<void>
}

/** What reaches further than this window is confirmed with the password. */
function PasswordDialog(props: PasswordQuestion & { onClose: () => void }) {
  const { title, text, confirm, failed, isDanger, isAtGoogle, run, onClose } = props
  // Starts empty for each question, since the dialog is unmounted when asked goes back to null.
  const [password, setPassword] = useState('')
  const request = useRequest(failed)
  return (
    <Modal variant="plain" title={title} subtitle={text} busy={request.busy} onClose={onClose}>
      <form
        className="mt-4 flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault()
          // While this runs, the modal is busy and the cancel button is disabled.
          void request.run(() => run(password))
        }}
      >
        {!isAtGoogle && <PasswordField label="Passwort" value={password} onChange={setPassword} />}
        <ErrorBanner error={request.error} />
        <div className="flex justify-end gap-2">
          <Button variant="ghost" size="md" disabled={request.busy} onClick={onClose}>
            Abbrechen
          </Button>
          <Button
            type="submit"
            size="md"
            variant={isDanger ? 'danger' : undefined}
            loading={request.busy}
            disabled={!password && !isAtGoogle}
          >
            {confirm}
          </Button>
        </div>
      </form>
    </Modal>
  )
}
