import { connectFirestoreEmulator, type Firestore, getFirestore } from 'firebase/firestore/lite'
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage'
import { cloudApp, cloudProject, firebaseAuth } from '@/ui/shell/account'

export interface CloudStores {
  documents: Firestore
  files: FirebaseStorage
  /** Addresses of both. */
  servers: readonly string[]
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
  // How long a request is repeated that got no answer; one that is under way takes its time.
  files.maxOperationRetryTime = 10_000
  files.maxUploadRetryTime = 30_000
  const { emulators } = cloudProject ?? {}
  if (emulators?.firestore) connectFirestoreEmulator(documents, ...splitHost(emulators.firestore))
  if (emulators?.storage) connectStorageEmulator(files, ...splitHost(emulators.storage))
  const servers = [
    emulators?.firestore ? `http://${emulators.firestore}` : 'https://firestore.googleapis.com',
    emulators?.storage ? `http://${emulators.storage}` : 'https://firebasestorage.googleapis.com',
  ]
  return { documents, files, servers }
}

/** The cloud's stores for the signed-in user; none without a cloud project or a sign-in. */
export function cloudStores(): CloudStores | null {
  const uid = firebaseAuth?.currentUser?.uid
  if (!uid) return null
  connected ??= connect()
  return connected && { ...connected, uid }
}
