import { nothing, type Type } from './types.ts'

/** One method of a named channel between the window and its host platform. */
export interface ChannelMethod<T = unknown, G = unknown> {
  readonly channel: string
  readonly name: string
  readonly takes: Type<T>
  readonly gives: Type<G>
}

interface Declaration<T, G> {
  takes?: Type<T>
  gives?: Type<G>
}

/** Declares the methods of one channel: `channelMethods('…/intent')('takeInitialUrl', { gives: … })`. */
export function channelMethods(channel: string) {
  return <T = void, G = void>(
    name: string,
    { takes, gives }: Declaration<T, G> = {},
  ): ChannelMethod<T, G> => ({
    channel,
    name,
    takes: takes ?? (nothing as unknown as Type<T>),
    gives: gives ?? (nothing as unknown as Type<G>),
  })
}
