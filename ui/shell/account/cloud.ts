import { type FirebaseApp, getApp, getApps, initializeApp } from 'firebase/app'
import {
  type Auth,
  browserSessionPersistence,
  connectAuthEmulator,
  getAuth,
  initializeAuth,
} from 'firebase/auth'

const env = import.meta.env

/** The cloud project of this build, when it has one. */
const cloudConfig = env.VITE_FIREBASE_API_KEY
  ? {
      apiKey: env.VITE_FIREBASE_API_KEY,
      authDomain: env.VITE_FIREBASE_AUTH_DOMAIN,
      projectId: env.VITE_FIREBASE_PROJECT_ID,
      storageBucket: env.VITE_FIREBASE_STORAGE_BUCKET,
      messagingSenderId: env.VITE_FIREBASE_MESSAGING_SENDER_ID,
      appId: env.VITE_FIREBASE_APP_ID,
    }
  : null

export type AccountHome = 'cloud' | 'local' | 'none'

/** Who keeps the accounts: the cloud project, else the host, which a plain browser doesn't have. */
export const accountHome: AccountHome = cloudConfig ? 'cloud' : globalThis.desktopApi ? 'local' : 'none'

function connect(): { app: FirebaseApp; auth: Auth } | null {
  if (accountHome === 'none') return null
  if (getApps().length > 0) return { app: getApp(), auth: getAuth() }
  const app = initializeApp(cloudConfig ?? { apiKey: 'local', projectId: 'zerquill-local' })
  // With the window ends the sign-in: every start asks anew.
  const auth = initializeAuth(app, { persistence: browserSessionPersistence })
  if (!cloudConfig) connectAuthEmulator(auth, location.origin, { disableWarnings: true })
  return { app, auth }
}

const connected = connect()

if (!cloudConfig)
  console.warn(
    '[firebase] VITE_FIREBASE_API_KEY is missing: cloud project sync is disabled. Fill in ".env" (see ".env.example") to enable it.',
  )

/** Empty where no accounts are kept. */
export const firebaseAuth: Auth | null = connected?.auth ?? null
/** Empty without a cloud project: its document and file stores hang on it. */
export const cloudApp: FirebaseApp | null = cloudConfig && connected ? connected.app : null
