/*
 * Plays a teacher who talks to two AI chats, and checks what the chats show afterwards. The
 * actions note in a memory shared by both windows which questions were asked, which replies were
 * stopped or repeated, and whether a student missed a reply that was sent to the class. The rules
 * read the windows anew and compare them with these notes. Questions carry a running number, 第n问,
 * by which a question or a reply can be traced to what was asked.
 */
import fc from 'fast-check'
import { signInCode } from '../people/arriving'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

/** The lecture companion's chat, and the assistant beside the presentation. */
const windows = ['lecture-assistant', 'ai-assistant'] as const
type ChatWindow = (typeof windows)[number]
/**
 * Used in the names of the actions, so that a story tells which window was meant.
 */
const chatNames = { 'lecture-assistant': 'companion', 'ai-assistant': 'assistant' }

/**
 * The text is a copy from the moment of reading, while the element stays the live one. Comparing
 * the two later shows whether a message has changed.
 */
interface Message {
  element: Element
  isQuestion: boolean
  text: string
}

const asked = memory(
  () => ({
    questions: [] as { text: string; time: number; by: string; isSignedIn: boolean }[],
    /** Replies that were stopped, as far as they had come. */
    stopped: [] as Message[],
    /** Questions that were asked again for another reply. The history has them twice. */
    repeated: new Set<string>(),
    notShown: undefined as string | undefined,
  }),
  // The chats go on in the next lesson.
  ({ world }) => world,
)

/** What is said in it, without its buttons. */
function textOf(element: Element): string {
  let text = element.querySelector('.msg__bubble')?.textContent ?? ''
  // A string as pattern takes away one occurrence for each button, so the same words elsewhere in
  // the message remain.
  for (const { textContent } of element.querySelectorAll('button')) text = text.replace(textContent!, '')
  return text.trim()
}

/** The messages that can be seen, in their order. */
function messagesIn(chat: Person): Message[] {
  const elements = chat.find('.msg')?.parentElement?.querySelectorAll('.msg') ?? []
  return [...elements].map(element => ({
    element,
    isQuestion: element.classList.contains('user'),
    text: textOf(element),
  }))
}

/**
 * “第3问：什么是动量守恒” gives ["第3问"], and a text without a number gives an empty list.
 */
const questionsIn = (text: string) => text.match(/第\d+问/g) ?? []

/** Whether the companion can be heard, also while it is folded. */
function isSpeaking({ computer }: Person): boolean {
  // If the page isn't open or has no audio element, the comparison with false fails and it counts
  // as silent.
  const page = computer.openPages.find(({ url }) => url.includes('/lecture-assistant/'))
  return page?.window.document.querySelector('audio')?.paused === false
}

/** Something that a teacher does in one of the chats. */
const inChat = <Choice>(
  says: string,
  weight: number,
  can: (chat: Person) => unknown,
  does: (chat: Person, lesson: Lesson, choice: Choice) => unknown,
  choice = fc.constant(undefined) as unknown as fc.Arbitrary<Choice>,
) =>
  action({
    // The choice is a pair of the window and what the single action needs besides. Only the window
    // is named here.
    says: ([name]) => `the teacher ${says} (${chatNames[name]})`,
    choice: fc.tuple(fc.constantFrom<ChatWindow[]>(...windows), choice),
    weight,
    can: ({ teacher }, [name]) => {
      const chat = teacher.in(name)
      // A dialog in the chat blocks all these actions, whatever their own condition says.
      return !chat.modal && can(chat)
    },
    does: (lesson, [name, choice]) => does(lesson.teacher.in(name), lesson, choice),
  })

/** What teachers ask an AI, and what it says. */
export const chats: Area = {
  actions: [
    action({
      says: 'the teacher turns the companion on',
      weight: 10,
      can: ({ teacher }) => teacher.control('课堂互动') && !teacher.find('.lecture-float-layer'),
      async does({ teacher, world }) {
        teacher.press('课堂互动')
        await world.pass(800)
        // The menu needs a moment to open. If it has no such entry, the action ends without
        // effect.
        if (teacher.control('AIVesko')) teacher.press('AIVesko')
      },
    }),
    action({
      says: 'the teacher unfolds the companion',
      weight: 30,
      can: ({ teacher }) =>
        teacher.find('.lecture-float-layer .logo') && !teacher.in('lecture-assistant').sees,
      async does({ teacher, world }) {
        teacher.click(teacher.find('.lecture-float-layer .logo')!)
        await world.pass(800)
        if (teacher.control('AI 对话')) teacher.press('AI 对话')
      },
    }),
    action({
      says: 'the teacher opens the assistant in PowerPoint',
      weight: 15,
      can: ({ teacher: { computer } }) =>
        !computer.isAsleep && computer.isRunning && computer.powerPoint?.addin.state.assistant.isAllowed,
      async does({ teacher, world }) {
        // The press isn't awaited, since the simulated time has to pass meanwhile.
        void teacher.computer.powerPoint!.addin.press('assistant', {})
        await world.pass(3000)
        // The order is that of the loop: each button is looked for when its turn comes, and left
        // out if it isn't there.
        for (const button of ['立即使用', '同意']) {
          if (teacher.in('ai-assistant').control(button)) teacher.in('ai-assistant').press(button)
          await world.pass(1000)
        }
      },
    }),
    inChat(
      'asks a question',
      100,
      chat => chat.find('textarea') ?? chat.control('请输入你的问题'),
      async (chat, lesson) => {
        const { questions } = asked(lesson)
        if (chat.control('请输入你的问题')) chat.press('请输入你的问题')
        await lesson.world.pass(500)
        const field = chat.find<HTMLTextAreaElement>('textarea')
        if (!field) return
        // Both windows share the list, and it lives on in later lessons, so no number comes twice.
        // After four questions the next one is 第5问.
        const text = `第${questions.length + 1}问：什么是动量守恒`
        chat.type(text, field)
        await lesson.world.pass(300)
        // Leaving before the question is noted keeps the list to what was really sent, and the
        // number is free for the next try.
        if (!chat.control('发送')) return
        // A sign-in code on the teacher's side means that nobody is signed in yet. The rule about
        // other people's questions is milder with such questions.
        const isSignedIn = !signInCode(lesson.teacher)
        questions.push({ text, time: lesson.world.clock.now(), by: chat.name, isSignedIn })
        chat.press('发送')
      },
    ),
    inChat(
      'stops the reply',
      40,
      chat => chat.control('停止生成'),
      async (chat, lesson) => {
        chat.press('停止生成')
        await lesson.world.pass(500)
        const last = messagesIn(chat).at(-1)
        // Noted only if the last message is a reply and the stop button has gone. Otherwise text
        // that still arrives would look like a broken rule.
        if (last && !last.isQuestion && !chat.control('停止生成')) asked(lesson).stopped.push(last)
      },
    ),
    inChat(
      'wants another reply',
      15,
      chat => chat.control('换一换'),
      (chat, lesson) => {
        // Read before the press, as the reply may be replaced by it.
        const messages = messagesIn(chat)
        const reply = chat.control('换一换')!.closest('.msg')
        const nth = messages.findIndex(({ element }) => element === reply)
        // The nearest question above the reply. If the button is in no message, `nth` is -1,
        // nothing is found, and no number is noted.
        const question = messages.findLast(({ isQuestion }, n) => isQuestion && n < nth)
        // The question that the reply repeats may be further up.
        for (const text of questionsIn(`${question?.text} ${messages[nth]?.text}`))
          asked(lesson).repeated.add(text)
        chat.press('换一换')
      },
    ),
    inChat(
      'sends a reply to the class',
      25,
      chat => chat.control('发送到全班'),
      async (chat, lesson) => {
        const { students, world, record } = lesson
        chat.press('发送到全班')
        await world.pass(1500)
        // Without the notice of success nothing is expected of the students.
        if (!chat.sees.includes('发送成功')) return
        const shares = world.school.code.timeline
          .timelineOf(record)
          .flatMap(entry => (entry.type === 'share' && entry.cat === 'capture' ? entry.url : []))
        // The latest picture that the lesson's timeline shares, taken to be this reply.
        const url = shares.at(-1)
        await world.pass(3000)
        // Looks for a student who ought to have the picture by now: in this lesson, and with a
        // good connection for more than a minute. At 200 s the connection must have been good
        // since before 140 s, so one who has just come back isn't blamed.
        const blind = students.find(
          student =>
            student.route.startsWith('/student/') &&
            student.lesson?.id === record.id &&
            student.computer.line.state === 'good' &&
            student.computer.line.since < world.clock.now() - 60_000 &&
            // It is in their timeline, which may be folded.
            !student.computer.page!.window.document.querySelector(`img[src^="${url}"]`),
        )
        // It stays noted, because nothing here resets it, and the rule below reports it from then
        // on.
        if (blind) asked(lesson).notShown = `${blind.name} doesn't see ${url}`
      },
    ),
    inChat(
      'changes the agent',
      10,
      chat => chat.control('切换课程') ?? chat.control('大学物理助教'),
      async (chat, { world }, nth) => {
        // Opens the list of agents if it is closed behind this button. An agent that isn't offered
        // is left out, and the action then changes nothing.
        if (chat.control('切换课程')) chat.press('切换课程')
        await world.pass(500)
        const names = ['备课助手', '授课助手', '大学物理助教']
        if (chat.control(names[nth]!)) chat.press(names[nth]!)
      },
      fc.nat({ max: 2 }),
    ),
    inChat(
      'looks for an older conversation',
      10,
      chat => chat.control('历史会话'),
      async (chat, { world }, nth) => {
        chat.press('历史会话')
        await world.pass(500)
        // `nth-of-type` counts from 1, while the choice goes from 0 to 2. If there are fewer
        // conversations, nothing is clicked.
        const conversation = chat.find(`.conversation:nth-of-type(${nth + 1}) .open`)
        if (conversation) chat.click(conversation)
      },
      fc.nat({ max: 2 }),
    ),
    inChat(
      'switches the voice',
      20,
      chat => chat.find('.speech'),
      async (chat, { world }) => {
        chat.click(chat.find('.speech')!)
        await world.pass(500)
      },
    ),
    inChat(
      'pauses the voice, or goes on',
      15,
      chat => chat.control(/暂停语音|^语音播放$/, chat.find('.controls, .msg__toolbar')),
      chat => chat.press(/暂停语音|^语音播放$/, chat.find('.controls, .msg__toolbar')),
    ),
    inChat(
      'closes the chat',
      10,
      chat => chat.control(/^隐藏$|^关闭$/),
      chat => chat.press(/^隐藏$|^关闭$/),
    ),
  ],
  rules: [
    {
      says: 'Each question is there once, with its own answer',
      broken(lesson) {
        for (const name of windows) {
          const messages = messagesIn(lesson.teacher.in(name))
          const questions = messages.filter(({ isQuestion }) => isQuestion).map(({ text }) => text)
          // `indexOf` gives the first place of a text, so a question at another place is a second
          // copy. For 第1问, 第2问, 第1问 the third has index 2 but first place 0, and is an error
          // unless 第1问 was asked again.
          const twice = questions.find(
            (text, n) => questions.indexOf(text) !== n && !asked(lesson).repeated.has(questionsIn(text)[0]!),
          )
          if (twice) return `“${twice}” is there twice`
          for (const [n, { isQuestion, text }] of messages.entries()) {
            const reply = messages[n + 1]
            // A question that is still without a reply, or is followed by another question, can't
            // have a wrong one.
            if (!isQuestion || !reply || reply.isQuestion) continue
            const [own] = questionsIn(text)
            // A reply that names no number passes, as does one that names only its own.
            const foreign = questionsIn(reply.text).find(other => other !== own)
            if (own && foreign && !asked(lesson).repeated.has(foreign))
              return `${own} has the answer to ${foreign}`
          }
        }
        return undefined
      },
    },
    {
      says: 'A stopped reply stays as it is',
      broken(lesson) {
        // A message that has left the page, as when another conversation is opened, is no longer
        // compared.
        const grown = asked(lesson).stopped.find(
          ({ element, text }) => element.isConnected && textOf(element) !== text,
        )
        return grown && `“${grown.text}” has become “${textOf(grown.element)}”`
      },
    },
    {
      says: 'Nobody reads what somebody else has asked',
      betweenLessons: true,
      broken(lesson) {
        for (const person of lesson.people) {
          const { name } = person
          // A question may be visible in the page itself or in either chat, so all three texts are
          // searched together.
          const seen = [person, ...windows.map(chat => person.in(chat))].map(({ sees }) => sees).join()
          const found = asked(lesson).questions.find(
            ({ text, by, isSignedIn }) =>
              by !== name &&
              seen.includes(text) &&
              // Asked without a sign-in, it stays in the window until the next one.
              (isSignedIn || !signInCode(person)),
          )
          if (found) return `${name} sees “${found.text}” of ${found.by}`
        }
        return undefined
      },
    },
    {
      says: 'Students see what was sent to the class',
      broken: lesson => asked(lesson).notShown,
    },
    {
      says: 'The companion speaks only when somebody wants to listen',
      broken: ({ teacher }) => isSpeaking(teacher) && 'it still speaks',
    },
  ],
}
