// SPDX-License-Identifier: UNLICENSED
pragma solidity ^0.8.0;

/// Finds two names of the Ethereum Name Service, and fails for some others in the ways of the real contract.
contract UniversalResolver {
    error ResolverNotFound(bytes name);
    error ResolverNotContract(bytes name, address resolver);
    error UnsupportedResolverProfile(bytes4 selector);
    error ResolverError(bytes errorData);
    error OffchainLookup(address sender, string[] urls, bytes callData, bytes4 callbackFunction, bytes extraData);

    function resolve(bytes calldata name, bytes calldata data) external view returns (bytes memory, address) {
        bytes memory call = abi.encodeWithSignature("addr(bytes32)", hash(name));
        require(keccak256(data) == keccak256(call), "The name and the call differ");

        if (
            equal(name, "\x02ur\x11integration-tests\x03eth\x00") ||
            equal(name, unicode"\x0fraffy🚴‍♂\x03eth\x00")
        ) return (abi.encode(0x2222222222222222222222222222222222222222), address(this));
        if (equal(name, "\x04zero\x03eth\x00")) return (abi.encode(0), address(this));
        if (equal(name, "\x05empty\x03eth\x00")) return ("", address(this));
        if (equal(name, "\x08unusable\x03eth\x00")) revert ResolverNotContract(name, address(1));
        if (equal(name, "\x07website\x03eth\x00")) revert UnsupportedResolverProfile(bytes4(data));
        if (equal(name, "\x06broken\x03eth\x00")) revert ResolverError(abi.encodeWithSignature("Broken()"));
        if (equal(name, "\x09elsewhere\x03eth\x00")) {
            string[] memory urls = new string[](1);
            urls[0] = "https://gateway.example/{sender}/{data}.json";
            revert OffchainLookup(address(this), urls, data, this.resolve.selector, name);
        }
        revert ResolverNotFound(name);
    }

    function hash(bytes calldata name) private pure returns (bytes32) {
        uint256 length = uint8(name[0]);
        if (length == 0) {
            require(name.length == 1, "The name ends too early");
            return 0;
        }
        return keccak256(abi.encode(hash(name[length + 1:]), keccak256(name[1:length + 1])));
    }

    function equal(bytes calldata name, bytes memory other) private pure returns (bool) {
        return keccak256(name) == keccak256(other);
    }
}
