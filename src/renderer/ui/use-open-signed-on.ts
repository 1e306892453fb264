import { bridge } from '@/renderer/common/bridge'
import { fetchSignOnLink } from '@/renderer/common/sign-on-link'
import { useFailureToast } from './use-failure-toast'

/** Returns a function that opens a path of the service's web site in the system's browser, signed in. */
export function useOpenSignedOn(): (next: string) => Promise<void> {
  const showFailure = useFailureToast()
  return next => fetchSignOnLink(next).then(link => bridge.send('open-external', link), showFailure)
}
