import { refusal, ServiceError } from '../../core/errors'
import { secret } from '../../core/world'

/** Tickets of solved CAPTCHAs. Each is valid for one call. */
export class Captcha {
  private readonly solved = new Map<string, string>()

  /** A ticket and the random text that belongs to it. */
  issue(): { ticket: string; randstr: string } {
    const proof = { ticket: secret(), randstr: `@${secret().slice(0, 4)}` }
    this.solved.set(proof.ticket, proof.randstr)
    return proof
  }

  /** A token of the service's own page, which stands in where the hosted CAPTCHA can't run. */
  issueToken(): string {
    return this.issue().ticket
  }

  clear(): void {
    this.solved.clear()
  }

  check({ ticket, rand, hcaptchaToken }: { ticket: string; rand: string; hcaptchaToken: string }): void {
    const scriptFailed = ticket.startsWith('terror_')
    const known = scriptFailed ? this.solved.has(hcaptchaToken) : this.solved.get(ticket) === rand
    this.solved.delete(scriptFailed ? hcaptchaToken : ticket)
    if (!known) throw new ServiceError(refusal.notAllowed, '人机验证未通过，请重试')
  }
}
