interface Gateway {
  address: string
  key: string | null
}

/** What the user has entered; it comes from the settings. */
let own: Partial<Gateway> = {}

export function setOwnGateway(next: Partial<Gateway>) {
  own = next
}

const { env } = process
const trimmed = (address = '') => address.trim().replace(/\/+$/, '')

/** The service of the professional runs: the user's before that of the environment. Its address is empty while nobody has set it. */
function gateway(): Gateway {
  const address = trimmed(own.address)
  // The environment's key is for the environment's server.
  if (address) return { address, key: own.key ?? null }
  return { address: trimmed(env.ZQ_GATEWAY_BASE || env.VITE_MGW_BASE_URL), key: env.VITE_MGW_API_KEY || null }
}

export const gatewayAddress = () => gateway().address
export const gatewayKey = () => gateway().key
