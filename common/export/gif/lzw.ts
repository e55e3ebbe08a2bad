const MOST_CODES = 4096
const MOST_BITS = 12
const BLOCK = 255

/** Bytes in blocks that begin with their length, the last one empty. */
class BlockWriter {
  private bytes = new Uint8Array(64 * 1024)
  private length = 1
  private blockAt = 0
  private held = 0
  private heldBits = 0

  /** Lowest bit first. */
  writeBits(value: number, bits: number) {
    this.held |= value << this.heldBits
    this.heldBits += bits
    while (this.heldBits >= 8) {
      this.writeByte(this.held & 0xff)
      this.held >>>= 8
      this.heldBits -= 8
    }
  }

  private writeByte(byte: number) {
    if (this.length + 2 > this.bytes.length) {
      const larger = new Uint8Array(this.bytes.length * 2)
      larger.set(this.bytes)
      this.bytes = larger
    }
    this.bytes[this.length++] = byte
    if (this.length - this.blockAt - 1 === BLOCK) this.closeBlock()
  }

  private closeBlock() {
    this.bytes[this.blockAt] = this.length - this.blockAt - 1
    this.blockAt = this.length++
  }

  finish(): Uint8Array {
    if (this.heldBits > 0) this.writeByte(this.held & 0xff)
    if (this.length - this.blockAt > 1) this.closeBlock()
    this.bytes[this.blockAt] = 0
    return this.bytes.slice(0, this.length)
  }
}

/** Packs palette indices as GIF files hold them, without the byte that tells `minimumBits`. */
export function packIndices(indices: Uint8Array, minimumBits: number): Uint8Array {
  const clear = 1 << minimumBits
  const end = clear + 1
  const writer = new BlockWriter()
  /** The code of each known string and a further index; 0 is none. */
  const codes = new Uint16Array(MOST_CODES << minimumBits)
  let next = end + 1
  let bits = minimumBits + 1

  writer.writeBits(clear, bits)
  let current = indices[0] ?? 0
  for (let i = 1; i < indices.length; i++) {
    const index = indices[i]!
    const key = (current << minimumBits) | index
    const known = codes[key]!
    if (known) {
      current = known
      continue
    }
    writer.writeBits(current, bits)
    if (next < MOST_CODES) {
      codes[key] = next++
      if (next > 1 << bits && bits < MOST_BITS) bits++
    } else {
      writer.writeBits(clear, bits)
      codes.fill(0)
      next = end + 1
      bits = minimumBits + 1
    }
    current = index
  }
  writer.writeBits(current, bits)
  // Readers know one string more by now, and may read the end with one bit more.
  if (next === 1 << bits && bits < MOST_BITS) bits++
  writer.writeBits(end, bits)
  return writer.finish()
}
