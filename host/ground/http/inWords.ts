/*
 * Turns the code of a connection error into a German sentence, with the server's place where the
 * error has one. An unlisted code falls back to the error's own message.
 */
import { messageOf } from '@/common/basics'

type Place = { address?: string; port?: number; hostname?: string }

const at = ({ address, port, hostname }: Place) => {
  const place = hostname ?? (address && port ? `${address}:${port}` : address)
  return place ? ` unter ${place}` : ''
}

const unreachable = (place: Place) => `Der Server${at(place)} ist nicht erreichbar`
const broken = () => 'Der Server hat die Verbindung abgebrochen'

const CAUSES: Readonly<Record<string, (place: Place) => string>> = {
  ECONNREFUSED: unreachable,
  EHOSTUNREACH: unreachable,
  ENETUNREACH: () => 'Es besteht keine Verbindung zum Netz',
  ENOTFOUND: (place) => `Den Server${at(place)} gibt es nicht, oder es besteht keine Verbindung zum Netz`,
  EAI_AGAIN: () => 'Es besteht keine Verbindung zum Netz',
  ECONNRESET: broken,
  EPIPE: broken,
  ETIMEDOUT: () => 'Der Server hat nicht rechtzeitig geantwortet',
  HPE_INVALID_CONSTANT: () => 'Dort antwortet kein Server, der HTTP spricht',
}

/** Why a request got no answer, for people; the code stays, for programs and reports. */
export function connectionFailure(error: unknown): string {
  const { code = '' } = error as NodeJS.ErrnoException
  // The check for an own key keeps a code like "constructor" from finding something inherited.
  const cause = Object.hasOwn(CAUSES, code) && CAUSES[code]
  return cause ? `${cause(error as Place)} (${code}).` : messageOf(error)
}
