// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAddinAccount } from '../common/addin/use-addin-account'
import { useSignOut } from './use-sign-out'

/**
 * The window's store talks to a master store in the same process, so no Electron is needed.
 */
const { bridge } = inMemoryPage(createMasterStore())
await connectStore(bridge)

it('opens the login page for the add-in if that has just asked for it', async () => {
  const page = { template: '<main />' }
  let showLogin = () => {}
  // Each call returns a promise that stays pending until showLogin is called, and showLogin
  // resolves only the latest one. This holds the navigation open for as long as the test needs.
  const login = vi.fn(() => new Promise<typeof page>(resolve => (showLogin = () => resolve(page))))
  const routes = [
    { path: '/', component: page },
    { path: '/login', name: 'login', component: login },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/')

  let goLogin = async () => {}
  const setup = () => {
    const signOut = useSignOut({ forgetUser: () => {}, showLoading: () => () => {} })
    useAddinAccount(signOut)
    goLogin = signOut.goLogin
  }
  // Mounting runs both composables inside a component's setup, with the router installed.
  mount({ ...page, setup }, { global: { plugins: [router] } })

  useStore().dispatch('setAddinMsg', { op: 'login' })
  // The login page is still loading when the home page finds that nobody is signed in.
  await vi.waitFor(() => expect(login).toHaveBeenCalledTimes(1))
  // Not awaited yet, because this navigation can't finish before showLogin runs.
  const left = goLogin()
  await vi.waitFor(() => expect(login).toHaveBeenCalledTimes(2))
  showLogin()
  await left
  // The second navigation replaces the first, yet the mark of the add-in's request must survive.
  expect(router.currentRoute.value.fullPath).toBe('/login?from=addin')
})
