import { type FirebaseApp, getApp, getApps, initializeApp } from 'firebase/app'
import {
  type Auth,
  browserSessionPersistence,
  connectAuthEmulator,
  getAuth,
  initializeAuth,
} from 'firebase/auth'
import { cloudProject } from './cloudProject'

/** Who keeps the accounts: the cloud project, else the host, which a plain browser doesn't have. */
export const accountHome = cloudProject ? 'cloud' : globalThis.desktopApi ? 'local' : 'none'

function connect(): { app: FirebaseApp; auth: Auth } | null {
  if (accountHome === 'none') return null
  if (getApps().length > 0) return { app: getApp(), auth: getAuth() }
  const app = initializeApp(cloudProject ?? { apiKey: 'local', projectId: 'zerquill-local' })
  // With the window ends the sign-in: every start asks anew.
  const auth = initializeAuth(app, { persistence: browserSessionPersistence })
  const other = cloudProject?.emulators?.auth
  if (other) connectAuthEmulator(auth, `http://${other}`, { disableWarnings: true })
  else if (!cloudProject) connectAuthEmulator(auth, location.origin, { disableWarnings: true })
  return { app, auth }
}

const connected = connect()

export const signInServer = cloudProject?.emulators?.auth
  ? `http://${cloudProject.emulators.auth}`
  : 'https://identitytoolkit.googleapis.com'

// Accounts and projects of this computer work without it.
if (!cloudProject)
  console.info(
    '[firebase] VITE_FIREBASE_API_KEY is missing: cloud project sync is disabled. Fill in ".env" (see ".env.example") to enable it.',
  )

/** Empty where no accounts are kept. */
export const firebaseAuth: Auth | null = connected?.auth ?? null
/** Empty without a cloud project: its document and file stores hang on it. */
export const cloudApp: FirebaseApp | null = cloudProject && connected ? connected.app : null
