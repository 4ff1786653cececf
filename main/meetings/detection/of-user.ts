/** Something that is kept only while the same user is signed in: the next one begins anew. */
export class OfUser<Value> {
  private userId: string | null | undefined;
  private value!: Value;

  constructor(
    private readonly currentUserId: () => string | null,
    private readonly begin: () => Value,
  ) {}

  get(): Value {
    const userId = this.currentUserId();
    if (userId !== this.userId) {
      this.userId = userId;
      this.value = this.begin();
    }
    return this.value;
  }
}
