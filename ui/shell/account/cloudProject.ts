import type { FirebaseOptions } from 'firebase/app'
import { getConfig } from '@/making/world/proxy'

interface CloudProject extends FirebaseOptions {
  googleClientId?: string
  googleClientSecret?: string
  /** Local services that speak the cloud's protocols, as host:port. */
  emulators?: { auth?: string; firestore?: string; storage?: string }
}

const setting = globalThis.desktopApi ? await getConfig('CLOUD_PROJECT').catch(() => null) : null

/** Set where the application runs. */
export const cloudProject: CloudProject | null = setting ? JSON.parse(setting) : null
