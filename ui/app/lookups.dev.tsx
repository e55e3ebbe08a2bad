import { defaultFetchBytes, researchEntities } from '@/making/lookup'
import {
  cropWindow,
  downloadPicture,
  frameAt,
  frameSignature,
  readPicture,
  steadySection,
  stripSignatures,
} from '@/making/research'

/** What tests drive the page with. */
const control = {
  readPicture: (address: string) => readPicture(address, defaultFetchBytes()),
  downloadPicture: (projectPath: string, address: string) =>
    downloadPicture(projectPath, address, defaultFetchBytes()),
  researchEntities: (entities: Parameters<typeof researchEntities>[0]) =>
    researchEntities(entities, { fetchBytes: defaultFetchBytes() }),
  steadySection: (file: string, wanted: Parameters<typeof steadySection>[1], isWhole: boolean) =>
    steadySection(
      file,
      wanted,
      isWhole ? { signatures: stripSignatures } : { frameAt, signatureOf: frameSignature },
    ),
  cropWindow,
}
Object.assign(globalThis, { lookups: control })

declare global {
  var lookups: typeof control
}

export default function LookupsPage() {
  return <p className="p-6 text-text">lookups</p>
}
