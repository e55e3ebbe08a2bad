import { getConfig } from '@/making/world/proxy'

interface CloudProject {
  apiKey: string
  authDomain?: string
  projectId?: string
  storageBucket?: string
  messagingSenderId?: string
  appId?: string
  googleClientId?: string
  googleClientSecret?: string
  /** Local services that speak the cloud's protocols, as host:port. */
  emulators?: { auth?: string; firestore?: string; storage?: string }
}

const { env } = import.meta

/** Built into the pages, or set where the application runs. */
async function configuredProject(): Promise<CloudProject | null> {
  if (env?.VITE_FIREBASE_API_KEY)
    return {
      apiKey: env.VITE_FIREBASE_API_KEY,
      authDomain: env.VITE_FIREBASE_AUTH_DOMAIN,
      projectId: env.VITE_FIREBASE_PROJECT_ID,
      storageBucket: env.VITE_FIREBASE_STORAGE_BUCKET,
      messagingSenderId: env.VITE_FIREBASE_MESSAGING_SENDER_ID,
      appId: env.VITE_FIREBASE_APP_ID,
      googleClientId: env.VITE_GOOGLE_CLIENT_ID,
      googleClientSecret: env.VITE_GOOGLE_CLIENT_SECRET,
    }
  if (!globalThis.desktopApi) return null
  const setting = await getConfig('CLOUD_PROJECT').catch(() => null)
  return setting ? JSON.parse(setting) : null
}

export const cloudProject = await configuredProject()
