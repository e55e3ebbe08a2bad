/*
 * Lets page code go on using local addresses while the browser loads them from the window's own
 * origin. Setters, attributes, fetch and constructors pass through loadable on the way in, getters
 * through known on the way back. A count of changes per file becomes part of the loaded address,
 * so a changed file gets a new one, and a broadcast carries the change to other windows.
 */
import { attempt } from '@/common/basics'
import { fromOriginPath, toOriginPath } from '@/common/windowAddresses'
import { facts } from './env'

const changes = new Map<string, number>()

function loadAnew(filePath: string) {
  // The count must rise before src is set again, since the patched setter builds the new address
  // from it.
  changes.set(filePath, (changes.get(filePath) ?? 0) + 1)
  for (const shown of document.querySelectorAll<HTMLImageElement | HTMLMediaElement>('img, video, audio')) {
    const { src } = shown
    if (pathOf(src) === filePath) shown.src = src
  }
}

const windows = new BroadcastChannel('zerquill-changed-files')

/** From now on, addresses of this file load its new content in all windows; open pages keep pictures and films otherwise. */
export function noteChange(filePath: string) {
  loadAnew(filePath)
  // A channel does not deliver to its own sender, hence the direct call before it.
  windows.postMessage(filePath)
}

const pathOf = (address: string): string | undefined =>
  attempt(() => decodeURIComponent(address.replace(/^local-(media:\/\/|file:\/\/f\/)/, '')))

/** An address that the browser can load; others come back as they are. */
export function loadable(address: string): string {
  const path = toOriginPath(address)
  if (!path) return address
  const change = changes.get(pathOf(address) ?? '')
  // After two changes the address ends in ?v=2; an unchanged file gets no query.
  return facts.origin + path + (change ? `?v=${change}` : '')
}

function known(address: string): string {
  if (!address.startsWith(facts.origin)) return address
  return fromOriginPath(address.slice(facts.origin.length)) ?? address
}

type Owner = { prototype: object }

/** Pages read back what they wrote, or comparing an address would load the same file again and again. */
function patchProperty(owner: Owner, name: string) {
  const property = Object.getOwnPropertyDescriptor(owner.prototype, name)
  if (!property?.get) return
  const { get, set } = property
  // Properties without a setter, such as currentSrc, stay read-only.
  Object.defineProperty(owner.prototype, name, {
    ...property,
    get() {
      const value = get.call(this)
      return typeof value === 'string' ? known(value) : value
    },
    set:
      set &&
      function (this: unknown, value) {
        set.call(this, typeof value === 'string' ? loadable(value) : value)
      },
  })
}

const ADDRESS_ATTRIBUTES = new Set(['src', 'href', 'poster', 'xlink:href'])

export function resolveLocalAddresses() {
  windows.onmessage = ({ data }) => loadAnew(data)
  const properties: [Owner, string[]][] = [
    [HTMLMediaElement, ['src', 'currentSrc']],
    [HTMLVideoElement, ['poster']],
    [HTMLImageElement, ['src', 'currentSrc']],
    [HTMLSourceElement, ['src']],
    [HTMLTrackElement, ['src']],
    [HTMLAnchorElement, ['href']],
    [HTMLIFrameElement, ['src']],
  ]
  for (const [owner, names] of properties) for (const name of names) patchProperty(owner, name)

  // The originals are taken before they are replaced, because the replacements call them.
  const { setAttribute, setAttributeNS, getAttribute } = Element.prototype
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, ADDRESS_ATTRIBUTES.has(name) ? loadable(String(value)) : value)
  }
  Element.prototype.setAttributeNS = function (namespace, name, value) {
    setAttributeNS.call(this, namespace, name, ADDRESS_ATTRIBUTES.has(name) ? loadable(String(value)) : value)
  }
  Element.prototype.getAttribute = function (name) {
    const value = getAttribute.call(this, name)
    return value && ADDRESS_ATTRIBUTES.has(name) ? known(value) : value
  }

  const { fetch } = globalThis
  globalThis.fetch = function (input, init) {
    if (!(input instanceof Request)) return fetch.call(this, loadable(String(input)), init)
    const address = loadable(input.url)
    // A request whose address stays the same is passed on untouched; otherwise the copy keeps its
    // method, headers and body.
    return fetch.call(this, address === input.url ? input : new Request(address, input), init)
  }
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (
    this: XMLHttpRequest,
    method: string,
    url: string | URL,
    ...rest
  ) {
    // The rest goes on as it came: an explicit undefined for async would make the request
    // synchronous.
    return (open as (...args: unknown[]) => void).call(this, method, loadable(String(url)), ...rest)
  } as typeof open

  // The native constructor would set src without our setter, so the element is made empty and src
  // assigned afterwards.
  globalThis.Audio = new Proxy(globalThis.Audio, {
    construct: (target, [src]) => Object.assign(new target(), src === undefined ? {} : { src }),
  })
  // In a source text, only url(...) parts with a local- address are rewritten; binary sources pass
  // as they are.
  globalThis.FontFace = new Proxy(globalThis.FontFace, {
    construct: (target, [family, source, descriptors]) =>
      new target(
        family,
        typeof source === 'string'
          ? source.replace(/url\((['"]?)(local-[^'")]+)\1\)/g, (_, _quote, url) => `url("${loadable(url)}")`)
          : source,
        descriptors,
      ),
  })
}
