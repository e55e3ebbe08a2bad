import { connectFirestoreEmulator, type Firestore, getFirestore } from 'firebase/firestore/lite'
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage'
import { cloudApp, cloudProject, firebaseAuth } from '@/ui/shell/account'

export interface CloudStores {
  documents: Firestore
  files: FirebaseStorage
  /** Whose projects these are. */
  uid: string
}

let connected: Omit<CloudStores, 'uid'> | null = null

const splitHost = (address: string): [host: string, port: number] => {
  const { hostname, port } = new URL(`http://${address}`)
  return [hostname, Number(port)]
}

function connect(): Omit<CloudStores, 'uid'> | null {
  if (!cloudApp) return null
  const documents = getFirestore(cloudApp)
  const files = getStorage(cloudApp)
  // A large film on a slow line takes its time.
  files.maxUploadRetryTime = 30 * 60_000
  const { emulators } = cloudProject ?? {}
  if (emulators?.firestore) connectFirestoreEmulator(documents, ...splitHost(emulators.firestore))
  if (emulators?.storage) connectStorageEmulator(files, ...splitHost(emulators.storage))
  return { documents, files }
}

/** The cloud's stores for the signed-in user; none without a cloud project or a sign-in. */
export function cloudStores(): CloudStores | null {
  const uid = firebaseAuth?.currentUser?.uid
  if (!uid) return null
  connected ??= connect()
  return connected && { ...connected, uid }
}
