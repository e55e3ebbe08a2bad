const HEAD_BYTES = 64

/** Whether a page or a message came in place of a file: some gateways answer so, and call it a success. */
export const isMessage = (bytes: Uint8Array): boolean =>
  /^\s*(<!doctype html|<html|\{\s*["}]|\[\s*[{\]])/i.test(
    String.fromCharCode(...bytes.subarray(0, HEAD_BYTES)),
  )
