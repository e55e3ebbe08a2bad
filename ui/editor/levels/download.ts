/** Larger files are not worth the memory for a level meter. */
const MAX_BYTES = 150 * 1024 * 1024
const SECOND_WAY_TIMEOUT_MS = 15_000

export class TooLargeError extends Error {
  constructor(bytes: number) {
    super(`TooLarge:${bytes}`)
  }
}

/**
 * The size is checked twice: from the header before the body is read, and on the bytes themselves,
 * because the header can be absent or wrong.
 */
async function byFetch(address: string): Promise<ArrayBuffer> {
  const response = await fetch(address, /^(https?:|\/)/.test(address) ? { mode: 'cors' } : undefined)
  if (!response.ok) throw new Error(`Fetch failed: ${response.status}`)
  // A missing header gives Number(null), which is 0, and an unreadable one gives NaN; neither
  // exceeds the limit, so the body is read.
  const declared = Number(response.headers.get('content-length'))
  if (declared > MAX_BYTES) {
    await response.body?.cancel()
    throw new TooLargeError(declared)
  }
  const bytes = await response.arrayBuffer()
  if (bytes.byteLength > MAX_BYTES) throw new TooLargeError(bytes.byteLength)
  return bytes
}

/** Some addresses answer only the older kind of request. */
const byRequest = (address: string) =>
  new Promise<ArrayBuffer>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('GET', address)
    request.responseType = 'arraybuffer'
    request.timeout = SECOND_WAY_TIMEOUT_MS
    request.onprogress = ({ loaded, total }) => {
      // total is 0 while the length is unknown, so the larger of the two counts.
      if (Math.max(loaded, total) <= MAX_BYTES) return
      // No handler listens for abort, so without this the promise would stay pending.
      reject(new TooLargeError(Math.max(loaded, total)))
      request.abort()
    }
    request.onload = () => {
      const bytes: ArrayBuffer | null = request.response
      // Status 0 is accepted because non-HTTP addresses can load without a status; an empty body
      // counts as a failure.
      if ((request.status === 200 || request.status === 0) && bytes?.byteLength) resolve(bytes)
      else reject(new Error(`XHR failed: status=${request.status}, bytes=${bytes?.byteLength ?? 0}`))
    }
    request.onerror = () => reject(new Error('XHR network error'))
    request.ontimeout = () => reject(new Error('XHR timeout'))
    request.send()
  })

export async function downloadMedia(address: string): Promise<ArrayBuffer> {
  try {
    return await byFetch(address)
  } catch (error) {
    // The second way would only fetch the same oversized file again.
    if (error instanceof TooLargeError) throw error
    return byRequest(address)
  }
}
