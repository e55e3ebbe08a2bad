import { inTime } from '@/common/async'

/** How long one question may take. */
export const SCRIPT_CALL_TIMEOUT_MS = 600_000

const ADDRESS_WITHIN = 2000

interface TimeoutOptions {
  label: string
  onExpire?: () => unknown
  /** Where the silent one is expected; named in the message. */
  address?: () => Promise<string | null>
}

async function addressText(address: TimeoutOptions['address']): Promise<string> {
  const known =
    address &&
    (await inTime(
      address().catch(() => null),
      ADDRESS_WITHIN,
      () => null,
    ))
  return known ? `Prüfe, ob es unter ${known} erreichbar ist.` : 'Prüfe seine Adresse in den Einstellungen.'
}

export const withCallTimeout = <T>(
  result: Promise<T>,
  limit: number,
  { label, onExpire, address }: TimeoutOptions,
): Promise<T> =>
  inTime(result, limit, async () => {
    // From here on nothing counts, least of all that the call was ended: nobody has stopped it.
    Promise.resolve()
      .then(onExpire)
      .catch(() => {})
    const minutes = Math.round(limit / 60_000)
    const silent = `${label} hat nach ${minutes} Minuten nicht geantwortet. Läuft das Sprachmodell?`
    throw new Error(`${silent} ${await addressText(address)}`)
  })
