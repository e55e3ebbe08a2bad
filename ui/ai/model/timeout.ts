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
  const late = new Promise<null>((resolve) => setTimeout(resolve, ADDRESS_WITHIN, null))
  const known = await Promise.race([address?.().catch(() => null), late])
  return known ? `Prüfe, ob es unter ${known} erreichbar ist.` : 'Prüfe seine Adresse in den Einstellungen.'
}

/** The result of a call, or an error when it takes longer than the limit. */
export async function withCallTimeout<T>(
  result: Promise<T>,
  limit: number,
  { label, onExpire, address }: TimeoutOptions,
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const expired = new Promise<never>((_, reject) => {
    timer = setTimeout(async () => {
      // The call counts as lost, whether or not it can still be ended.
      Promise.resolve()
        .then(onExpire)
        .catch(() => {})
      const minutes = Math.round(limit / 60_000)
      const silent = `${label} hat nach ${minutes} Minuten nicht geantwortet. Läuft das Sprachmodell?`
      reject(new Error(`${silent} ${await addressText(address)}`))
    }, limit)
  })
  try {
    return await Promise.race([result, expired])
  } finally {
    clearTimeout(timer)
  }
}
