import { useRouter } from 'vue-router'

/** For a tool that this version lacks: returns a function that says so on a page over the running lesson. */
export function useUnsupported(): () => void {
  const router = useRouter()
  return () => void router.push({ name: 'lesson-nonsupport' })
}
