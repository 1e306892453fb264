import { deployment } from '@/shared/deployment'

/** Addresses of the logo pictures. */
export default {
  Logo: deployment.logos.colour,
  LogoWhite: deployment.logos.white,
  LogoGray: deployment.logos.gray,
}
