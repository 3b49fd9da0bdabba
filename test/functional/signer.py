"""Signs texts with a private key, as masternodes do. `signmessage` refuses the texts of records."""
import random

import p2p

P = 2**256 - 2**32 - 977
N = 0xFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFEBAAEDCE6AF48A03BBFD25E8CD0364141
G = (0x79BE667EF9DCBBAC55A06295CE870B07029BFCDB2DCE28D959F2815B16F81798,
     0x483ADA7726A3C4655DA4FBFC0E1108A8FD17B448A68554199C47D08FFB10D4B8)
MAGIC = b"Morvanta Signed Message:\n"
BASE58 = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz"


def add(a, b):
    """The sum of two points; None is the neutral one."""
    if a is None or b is None:
        return a or b
    if a[0] == b[0]:
        if a != b:
            return None
        slope = 3 * a[0]**2 * pow(2 * a[1], -1, P)
    else:
        slope = (b[1] - a[1]) * pow(b[0] - a[0], -1, P)
    x = (slope**2 - a[0] - b[0]) % P
    return x, (slope * (a[0] - x) - a[1]) % P


def multiply(point, factor):
    result = None
    while factor:
        if factor & 1:
            result = add(result, point)
        point = add(point, point)
        factor >>= 1
    return result


def sign(private_key, text):
    """The 65 bytes of a signature by the key, which is given as commands show it."""
    number = 0
    for letter in private_key:
        number = number * 58 + BASE58.index(letter)
    size = 38 if number >> 37 * 8 else 37  # a compressed key has a byte more
    secret = int.from_bytes(number.to_bytes(size, "big")[1:33], "big")
    message = text.encode()
    digest = int.from_bytes(p2p.double_sha256(
        p2p.compact_size(len(MAGIC)) + MAGIC + p2p.compact_size(len(message)) + message), "big")

    once = random.randrange(1, N)
    x, y = multiply(G, once)
    s = pow(once, -1, N) * (digest + x * secret) % N
    odd = y & 1
    if s > N // 2:  # only the lower half is taken
        s, odd = N - s, 1 - odd
    return (bytes([27 + odd + 4 * (size == 38)]) + x.to_bytes(32, "big") + s.to_bytes(32, "big"))
