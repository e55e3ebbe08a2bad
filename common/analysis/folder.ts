/** An identifier as a folder's name that leads nowhere else. */
export const safeId = (id: unknown): string => {
  const plain = String(id || 'unknown').replaceAll(/[^A-Za-z0-9_.-]/g, '_')
  return /^\.+$/.test(plain) ? plain.replaceAll('.', '_') : plain
}
