import { connectFirestoreEmulator, getFirestore } from 'firebase/firestore/lite'
import { connectStorageEmulator, getStorage } from 'firebase/storage'
import { cloudApp, cloudProject, firebaseAuth } from '@/ui/shell/account'

let connected: ReturnType<typeof connect> = null

const splitHost = (address: string): [host: string, port: number] => {
  const { hostname, port } = new URL(`http://${address}`)
  return [hostname, Number(port)]
}

function connect() {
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

/** The cloud's stores and their addresses, for the signed-in user; none without a cloud project or a sign-in. */
export function cloudStores() {
  const uid = firebaseAuth?.currentUser?.uid
  if (!uid) return null
  connected ??= connect()
  return connected && { ...connected, uid }
}

export type CloudStores = NonNullable<ReturnType<typeof cloudStores>>
