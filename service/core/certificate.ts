import { createHash, X509Certificate } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { generate } from 'selfsigned'

export interface Certificate {
  key: string
  cert: string
  /** SHA-256 of the public key in base64, the form in which Chromium takes a certificate to be trusted. */
  spki: string
}

/**
 * The certificate of this installation, made on the first run. It belongs to no authority: only a browser
 * that is started with its fingerprint trusts it, so nobody else's connections are at risk.
 */
export async function loadCertificate(folder: string): Promise<Certificate> {
  const file = join(folder, 'certificate.json')
  if (!existsSync(file)) {
    const made = await generate([{ name: 'commonName', value: 'lumora.example' }], {
      keyType: 'ec',
      notAfterDate: new Date(Date.now() + 10 * 365 * 24 * 3600_000),
      extensions: [{ name: 'subjectAltName', altNames: [{ type: 2, value: '*.lumora.example' }] }],
    })
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, JSON.stringify({ key: made.private, cert: made.cert }), { mode: 0o600 })
  }
  const { key, cert } = JSON.parse(readFileSync(file, 'utf8')) as { key: string; cert: string }
  const publicKey = new X509Certificate(cert).publicKey.export({ type: 'spki', format: 'der' })
  return { key, cert, spki: createHash('sha256').update(publicKey).digest('base64') }
}
