/**
 * The pieces a bridge table is written with. Each member names its channel once; the page's `api`,
 * the main process's handlers and its events all take their types from that one line.
 */

/** A value that exists only as a type: `sig<(email: string) => User>()`. */
interface Signature<F> {
  readonly type?: F;
}

export function sig<F>(): Signature<F> {
  return {};
}

// biome-ignore lint/suspicious/noExplicitAny: a signature may have any arguments
type AnyFunction = (...args: any[]) => any;

/** Asks the main process and awaits its answer. */
interface RequestMember<
  Channel extends string = string,
  F extends AnyFunction = AnyFunction,
  Sent extends unknown[] = unknown[],
> {
  readonly kind: 'request';
  readonly channel: Channel;
  readonly signature: Signature<F>;
  /** Turns the member's arguments into the ones that are sent; absent when they are the same. */
  readonly pack?: (...args: Parameters<F>) => Sent;
}

/** Tells the main process and hears nothing back. */
interface SendMember<Channel extends string = string, Args extends unknown[] = unknown[]> {
  readonly kind: 'send';
  readonly channel: Channel;
  readonly signature: Signature<(...args: Args) => void>;
}

/** Subscribes to an event; returns the function that ends exactly this subscription. */
interface ListenerMember<Channel extends string = string, Payload = unknown> {
  readonly kind: 'listener';
  readonly channel: Channel;
  readonly signature: Signature<(payload: Payload) => void>;
  /** False for events that carry nothing: the callback is then called without arguments. */
  readonly payload: boolean;
}

export function request<const Channel extends string, F extends AnyFunction>(
  channel: Channel,
  signature: Signature<F>,
): RequestMember<Channel, F, Parameters<F>>;
export function request<
  const Channel extends string,
  F extends AnyFunction,
  Sent extends unknown[],
>(
  channel: Channel,
  signature: Signature<F>,
  pack: (...args: Parameters<F>) => Sent,
): RequestMember<Channel, F, Sent>;
export function request(channel: string, signature: Signature<AnyFunction>, pack?: AnyFunction) {
  return { kind: 'request', channel, signature, ...(pack && { pack }) };
}

export function send<const Channel extends string, Args extends unknown[] = []>(
  channel: Channel,
  signature: Signature<(...args: Args) => void> = {},
): SendMember<Channel, Args> {
  return { kind: 'send', channel, signature };
}

export function listener<const Channel extends string, Payload>(
  channel: Channel,
  signature: Signature<(payload: Payload) => void>,
): ListenerMember<Channel, Payload> {
  return { kind: 'listener', channel, signature, payload: true };
}

export function signal<const Channel extends string>(
  channel: Channel,
): ListenerMember<Channel, void> {
  return { kind: 'listener', channel, signature: {}, payload: false };
}

export type Member =
  // biome-ignore lint/suspicious/noExplicitAny: members of every signature
  RequestMember<string, any, any> | SendMember<string, any> | ListenerMember<string, any>;

export interface Table {
  readonly [name: string]: Member | Table;
}

/** The object the page sees for a table. */
export type Api<T> = {
  readonly [Name in keyof T]: T[Name] extends RequestMember<string, infer F>
    ? (...args: Parameters<F>) => Promise<Awaited<ReturnType<F>>>
    : T[Name] extends SendMember<string, infer Args>
      ? (...args: Args) => void
      : T[Name] extends ListenerMember<string, infer Payload>
        ? (callback: (payload: Payload) => void) => () => void
        : Api<T[Name]>;
};

/** Every member of a table, those of its namespaces included. */
type Members<T> = {
  [Name in keyof T]: T[Name] extends { readonly kind: string } ? T[Name] : Members<T[Name]>;
}[keyof T];

type RequestOf<T> = Extract<Members<T>, { kind: 'request'; channel: string }>;
type SendOf<T> = Extract<Members<T>, { kind: 'send'; channel: string }>;
type ListenerOf<T> = Extract<Members<T>, { kind: 'listener'; channel: string }>;

type ChannelOf<M> = M extends { channel: infer Channel extends string } ? Channel : never;

/** Request channel → the function its handler must be, arguments as they are sent. */
export type RequestHandlers<T> = {
  [M in RequestOf<T> as ChannelOf<M>]: M extends RequestMember<string, infer F, infer Sent>
    ? (...args: Sent) => ReturnType<F> | Promise<Awaited<ReturnType<F>>>
    : never;
};

/** One-way channel → its arguments. */
export type Sends<T> = {
  [M in SendOf<T> as ChannelOf<M>]: M extends SendMember<string, infer Args> ? Args : never;
};

/** Event channel → its payload. */
export type Events<T> = {
  [M in ListenerOf<T> as ChannelOf<M>]: M extends ListenerMember<string, infer Payload>
    ? Payload
    : never;
};
